#include "platform/tracery/BlankGlyphs.h"

#include <string_view>

static BlankGlyphs::Blank BlankOf(const DRFont& font, char16_t character) {
  BlankGlyphs::Blank blank;
  DRRect ink;
  DRFontGetGlyphsForUnichars(&font, &character, &blank.id, 1);
  if (!blank.id || !DRFontGetGlyphBBoxes(&font, &blank.id, 1, &ink) || ink.size.width > 0) return {};
  FRFontGetGlyphIdealAdvanceWidths(font.parserFont, &blank.id, &blank.width, 1);
  blank.width /= DRFontGetUnitsPerEm(&font);
  return blank;
}

// Many fonts draw the characters that join letters or keep them apart, and some give them a width.
BlankGlyphs::BlankGlyphs(const DRFont& font) : space(BlankOf(font, ' ')), edge(space) {
  constexpr std::u16string_view kUnseen = u"\u200B\u200C\u200D\uFEFF\u034F\u2060\u061C\u2028";
  for (const char16_t character : kUnseen) {
    const Blank blank = BlankOf(font, character);
    if (!blank.id) continue;
    if (edge.id == space.id || blank.width < edge.width) {
      edge = blank;
    } else if (blank.width == 0 && blank.id != edge.id) {
      letter = blank;
      break;
    }
  }
}
