// The nominal glyph of a character that a script engine inserts, such as the dotted circle.
#pragma once

#include "faces/TBaseFont.h"

inline constexpr char32_t kDottedCircle = 0x25CC;  // the base for marks that have none

inline uint16_t GlyphForCharacter(const TBaseFont& face, char32_t character) {
  uint16_t glyph = 0;
  face.GetGlyphsForCharacterRange({PLIndex(character), 1}, &glyph);
  return glyph;
}
