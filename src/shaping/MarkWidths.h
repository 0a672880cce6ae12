// Marks take no room of their own: the pen stays behind the letter that they belong to.
#pragma once

#include "shaping/TRunGlue.h"

// The glyphs that a font has for ZWJ, ZWNJ and the grapheme joiner, unless they are its space.
class JoinerGlyphs {
 public:
  explicit JoinerGlyphs(const TBaseFont& face);
  bool Has(uint16_t glyph) const { return glyph == fGlyphs[0] || glyph == fGlyphs[1] || glyph == fGlyphs[2]; }

 private:
  std::array<int32_t, 3> fGlyphs = {-1, -1, -1};
};

// Of the glyphs that the font calls marks, unless its substitutions are made for other scripts. Those that
// were put on their letters stay there. Whether an advance changed.
bool ZeroMarkWidths(TRunGlue& glyphs);
// Of the glyphs whose characters are marks.
bool ZeroCombiningMarkWidths(TRunGlue& glyphs);
