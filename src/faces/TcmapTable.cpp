/*
 * Looks up glyphs for UTF-16 characters in a parser font, with glyph 0 for none.
 */
#include "faces/TcmapTable.h"

#include <algorithm>

long TcmapTable::Map(const char16_t* characters, uint16_t* glyphs, long count) const {
  if (fFont) return FRFontGetGlyphsForCharacters(fFont, characters, glyphs, count);
  // Without a font all glyphs become 0; a negative count writes nothing.
  std::fill_n(glyphs, std::max(count, 0l), uint16_t(0));
  return 0;
}

uint16_t TcmapTable::FirstMappedOf(const char16_t (&characters)[2]) const {
  for (const char16_t character : characters) {
    // A zero character is skipped without a lookup.
    if (const uint16_t glyph = character ? Map(character) : uint16_t(0)) return glyph;
  }
  return 0;
}
