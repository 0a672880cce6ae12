// Kerning: how much closer together or further apart two glyphs stand.
#pragma once

#include <array>
#include <optional>

#include "fonts/tables/ValueRecord.h"

namespace OTL {

struct GlyphPair {
  ValueRecord first, second;
};
// What a subtable says of two glyphs that follow each other. The index is that of the first one's coverage,
// from 0 on.
std::optional<GlyphPair> FindPair(TableView subtable, size_t coverageIndex, uint16_t first, uint16_t second);

// How much wider a lookup makes the first glyph of a pair, for the pairs that were met lately. Each font has
// its own, since instances differ. Who uses it holds the lock of the face's lookups.
class PairAdjustments {
 public:
  const float* Find(uint16_t lookup, uint16_t first, uint16_t second) const {  // null: unknown
    const Entry& entry = fEntries[IndexOf(lookup, first, second)];
    const bool isFound =
        entry.isKnown && entry.lookup == lookup && entry.first == first && entry.second == second;
    return isFound ? &entry.change : nullptr;
  }
  void Set(uint16_t lookup, uint16_t first, uint16_t second, float change) {
    fEntries[IndexOf(lookup, first, second)] = {lookup, first, second, true, change};
  }

 private:
  struct Entry {
    uint16_t lookup = 0, first = 0, second = 0;
    bool isKnown = false;
    float change = 0;
  };
  static size_t IndexOf(uint16_t lookup, uint16_t first, uint16_t second) {
    return ((uint32_t(first) << 16 | second) + lookup * 0x85EBCA6Bu) * 0x9E3779B1u >> 21;
  }

  std::array<Entry, 2048> fEntries;
};

}  // namespace OTL
