// From text to glyphs.
#include "platform/facereader/FRFont.h"
#include "platform/plinth/PLUnicode.h"

namespace {

constexpr uint16_t kDeletedGlyph = 0xFFFF;

}  // namespace

PLIndex FRFontGetGlyphsForCharacters(const FRFont* font, const char16_t* characters, uint16_t* glyphs,
                                     PLIndex count) {
  if (!font || !characters || !glyphs || count <= 0) return 0;
  const CharacterMap& map = font->face.characters();
  const std::u16string_view text(characters, size_t(count));
  PLIndex mapped = count;
  char32_t previous = 0;
  for (size_t i = 0, before = 0; i < text.size();) {
    const size_t start = i;
    const char32_t character = PLNextCodePoint(text, i);
    if (i - start == 2) glyphs[start + 1] = 0;
    if (!PLIsVariationSelector(character)) {
      glyphs[start] = map.glyph(character);
      mapped -= glyphs[start] == 0;
    } else if (start == 0 || PLIsVariationSelector(previous)) {
      glyphs[start] = map.glyph(character);
    } else if (const auto variant = map.variant(previous, character)) {
      mapped += (glyphs[before] == 0) - (*variant == 0);
      glyphs[before] = *variant;
      glyphs[start] = kDeletedGlyph;
    } else {
      glyphs[start] =
          0;  // even when the selector has a glyph: callers then look for a font that knows the pair
    }
    previous = character;
    before = start;
  }
  return mapped;
}

void FRFontGetGlyphsForCharacterRange(const FRFont* font, char32_t first, PLIndex count, uint16_t* glyphs) {
  if (!glyphs) return;
  for (PLIndex i = 0; i < count; ++i)
    glyphs[i] = font ? font->face.characters().glyph(first + char32_t(i)) : 0;
}
