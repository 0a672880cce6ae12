// Sets of glyphs as bits, glyph 0 first. A set may be sized by a font's glyph count: glyphs beyond
// its end are not in it and are not added.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>

namespace OTL {

using GlyphBits = std::span<uint64_t>;
using ConstGlyphBits = std::span<const uint64_t>;
using AllGlyphBits = std::array<uint64_t, 0x10000 / 64>;

inline bool HasGlyph(ConstGlyphBits bits, size_t glyph) {
  return glyph / 64 < bits.size() && bits[glyph / 64] >> glyph % 64 & 1;
}

inline void AddGlyphs(GlyphBits bits, size_t first, size_t last) {
  last = std::min(last, bits.size() * 64 - 1);
  if (bits.empty() || first > last) return;
  const uint64_t fromFirst = ~uint64_t(0) << first % 64;
  const uint64_t upToLast = ~uint64_t(0) >> (63 - last % 64);
  if (first / 64 == last / 64) {
    bits[first / 64] |= fromFirst & upToLast;
    return;
  }
  bits[first / 64] |= fromFirst;
  std::fill(&bits[first / 64 + 1], &bits[last / 64], ~uint64_t(0));
  bits[last / 64] |= upToLast;
}

template <class Visit>
void ForEachGlyph(ConstGlyphBits bits, Visit&& visit) {
  for (size_t word = 0; word < bits.size(); ++word) {
    for (uint64_t rest = bits[word]; rest; rest &= rest - 1)
      visit(uint16_t(word * 64 + size_t(std::countr_zero(rest))));
  }
}

}  // namespace OTL
