// A bit vector, all clear at first. Whoever makes it sets the bits before others see it.
#pragma once

#include <plinth/PLBitVector.h>

#include <vector>

#include "platform/plinth/PLObject.h"

struct PLBitVector final : PLTyped<PLBitVector> {
  static constexpr PLType kType{"PLBitVector"};

  explicit PLBitVector(PLIndex count) : fBits(size_t(count > 0 ? count : 0)) {}

  PLIndex count() const { return PLIndex(fBits.size()); }
  bool bit(PLIndex index) const { return index >= 0 && index < count() && fBits[size_t(index)]; }
  void set(PLIndex first, PLIndex last);  // what lies outside is left out

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override { return uint64_t(count()); }

 private:
  std::vector<bool> fBits;
};
