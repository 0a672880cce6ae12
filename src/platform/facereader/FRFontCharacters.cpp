// Maps UTF-16 text to glyphs.
#include <quillet/QLGlyphStorage.h>

#include "platform/facereader/FRFont.h"
#include "platform/plinth/PLUnicode.h"

namespace {

constexpr char16_t kFirstSurrogate = 0xD800;

constexpr bool AsksForPresentation(char32_t selector) {
  return selector == kTextSelector || selector == kEmojiSelector;
}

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
    if (text[start] < kFirstSurrogate) [[likely]] {  // and before the variation selectors
      glyphs[start] = map.glyph(text[start]);
      mapped -= glyphs[start] == 0;
      previous = text[i++];
      before = start;
      continue;
    }
    const char32_t character = PLNextCodePoint(text, i);
    if (i - start == 2) glyphs[start + 1] = 0;
    if (!PLIsVariationSelector(character)) {
      glyphs[start] = map.glyph(character);
      mapped -= glyphs[start] == 0;
    } else if (const auto variant = start > 0 ? map.variant(previous, character) : std::nullopt) {
      mapped += (glyphs[before] == 0) - (*variant == 0);
      glyphs[before] = *variant;
      glyphs[start] = kQLDeletedGlyph;
    } else {
      // Without a glyph callers look for a font that knows the pair of letter and presentation. Other
      // selectors may be part of the font's own rules, as in Phags-pa.
      glyphs[start] = start > 0 && AsksForPresentation(character) ? uint16_t(0) : map.glyph(character);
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
