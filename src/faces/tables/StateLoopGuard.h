// Keeps the state machines of 'morx', 'kerx' and 'kern' from running for ever.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "core/TInlineVector.h"

// Lets a machine stay on a glyph only as long as it makes progress there.
class StateLoopGuard {
 public:
  bool MayStay(uint16_t glyph, uint16_t state, uint16_t newState) {
    constexpr size_t kMostStays = 256;  // real tables need a handful
    const Stay stay{glyph, state, newState};
    if (fStays.size() == kMostStays || std::ranges::find(fStays, stay) != fStays.end()) return false;
    fStays.push_back(stay);
    return true;
  }
  void Advance() { fStays.clear(); }

 private:
  using Stay = std::array<uint16_t, 3>;
  TInlineVector<Stay, 4> fStays;
};
