/*
 * Notes for each left glyph where its run of sorted pairs begins and ends, so that Find searches
 * only that run.
 */
#include "faces/tables/KerningPairs.h"

std::unique_ptr<uint16_t[]> KerningPairs::MakeIndex(size_t glyphCount) const {
  auto index = std::make_unique<uint16_t[]>(2 * glyphCount);
  const auto leftOf = [&](size_t pair) { return size_t(fPairs[pair].glyphs >> 16); };
  // Left glyphs from glyphCount on have no place in the index, so the walk ends there. Glyphs
  // without pairs keep 0 and 0, an empty run.
  for (size_t pair = 0; pair < fPairs.size() && leftOf(pair) < glyphCount;) {
    const size_t left = leftOf(pair);
    index[2 * left] = uint16_t(pair);
    while (pair < fPairs.size() && leftOf(pair) == left) ++pair;
    // The end can equal the number of pairs, which fits in 16 bits only within the limit of
    // CanBeIndexed.
    index[2 * left + 1] = uint16_t(pair);
  }
  return index;
}
