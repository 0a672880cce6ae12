// The glyph of one character that an engine puts into the text.
#pragma once

#include "fonts/face/TBaseFont.h"

inline constexpr char32_t kDottedCircle = 0x25CC;  // stands in for a letter that marks lack

inline uint16_t GlyphForCharacter(const TBaseFont& face, char32_t character) {
  uint16_t glyph = 0;
  face.GetGlyphsForCharacterRange({PLIndex(character), 1}, &glyph);
  return glyph;
}
