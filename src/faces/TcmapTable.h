// The mappings of a face's own 'cmap' table, which platform/facereader/CharacterMap.h reads, without the
// synthesized ones.
#pragma once

#include "faces/TBaseFont.h"

// Made where characters are mapped; the face must outlive it.
class TcmapTable {
 public:
  explicit TcmapTable(const TBaseFont& font)
      : fFont(DRFontGetParserFont(font.GetInitializedGraphicsFont())) {}

  // As TBaseFont::GetGlyphsForCharacters. A face that can't be opened maps nothing.
  long Map(const char16_t* characters, uint16_t* glyphs, long count) const;
  void MapRange(PLRange codePoints, uint16_t* glyphs) const {
    FRFontGetGlyphsForCharacterRange(fFont, char32_t(codePoints.location), codePoints.length, glyphs);
  }
  uint16_t Map(char16_t character) const {
    uint16_t glyph = 0;
    FRFontGetGlyphsForCharacterRange(fFont, character, 1, &glyph);
    return glyph;
  }
  uint16_t FirstMappedOf(const char16_t (&characters)[2]) const;  // 0 when neither is mapped

 private:
  const FRFont* fFont;
};
