// Format 0 of 'kern' and 'kerx': pairs of glyphs with a value each, in the order of their glyph IDs.
#pragma once

#include <algorithm>
#include <memory>

#include "platform/facereader/TableView.h"

class KerningPairs {
 public:
  struct Pair {
    BE32 glyphs;  // the left one in the high half
    BEI16 value;
  };
  static_assert(sizeof(Pair) == 6);

  // As many as the whole table holds: the length of a large subtable overflows in some fonts.
  KerningPairs(TableView table, size_t offset, size_t nPairs)
      : fPairs(table.arrayThatFits<Pair>(offset, nPairs)) {}

  // The first-pair index has two numbers for each glyph of the font: where the pairs begin and end that have
  // it on the left. Without one, all pairs are searched.
  bool CanBeIndexed() const { return !fPairs.empty() && fPairs.size() <= UINT16_MAX; }
  std::unique_ptr<uint16_t[]> MakeIndex(size_t glyphCount) const;
  void UseIndex(const uint16_t* index, size_t glyphCount) { fIndex = {index, 2 * glyphCount}; }

  const Pair* Find(uint16_t left, uint16_t right) const {
    const Pair *first = fPairs.begin(), *last = fPairs.end();
    if (!fIndex.empty()) {
      if (2u * left >= fIndex.size()) return nullptr;
      last = first + fIndex[2u * left + 1];
      first += fIndex[2u * left];
    }
    const uint32_t glyphs = uint32_t(left) << 16 | right;
    first = std::partition_point(first, last, [=](const Pair& pair) { return pair.glyphs < glyphs; });
    return first != last && first->glyphs == glyphs ? first : nullptr;
  }

 private:
  Array<Pair> fPairs;
  std::span<const uint16_t> fIndex;
};
