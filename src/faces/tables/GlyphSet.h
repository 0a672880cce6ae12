// A set of glyphs for keeping: it has bits only from its first glyph to its last one.
#pragma once

#include "core/TInlineVector.h"
#include "faces/tables/GlyphBits.h"

namespace OTL {

class GlyphSet {
 public:
  GlyphSet() = default;
  explicit GlyphSet(ConstGlyphBits glyphs) {
    size_t first = 0, end = glyphs.size();
    while (end > 0 && !glyphs[end - 1]) --end;
    while (first < end && !glyphs[first]) ++first;
    fFirst = uint32_t(first * 64);
    fBits.assign(glyphs.data() + first, glyphs.data() + end);
  }

  bool empty() const { return fBits.empty(); }

  // For a loop that asks for one glyph after the other.
  struct View {
    ConstGlyphBits bits;
    uint32_t first;
    bool Has(uint16_t glyph) const { return HasGlyph(bits, glyph - first); }
  };
  View view() const { return {fBits, fFirst}; }

 private:
  uint32_t fFirst = 0;  // a multiple of 64
  TInlineVector<uint64_t, 4> fBits;
};

}  // namespace OTL
