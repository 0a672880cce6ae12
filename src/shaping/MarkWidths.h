// Zeroes the advances of marks: the pen stays behind their base.
#pragma once

#include "shaping/TRunGlue.h"

// The glyphs that a font has for ZWJ, ZWNJ and CGJ, unless they are its space glyph.
class JoinerGlyphs {
 public:
  explicit JoinerGlyphs(const TBaseFont& face);
  bool Has(uint16_t glyph) const { return glyph == fGlyphs[0] || glyph == fGlyphs[1] || glyph == fGlyphs[2]; }

 private:
  std::array<int32_t, 3> fGlyphs = {-1, -1, -1};
};

// Of the glyphs that 'GDEF' classes as marks, unless the font's 'GSUB' is made for other scripts. Anchored
// marks stay on their bases. Whether an advance changed.
bool ZeroMarkWidths(TRunGlue& glyphs);
// Of the glyphs whose characters are marks.
bool ZeroCombiningMarkWidths(TRunGlue& glyphs);
