// Maps characters, glyph names and CIDs to glyphs.
#include <ft2build.h>
#include FT_CID_H

#include "platform/facereader/FreeTypeFace.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLUnicode.h"
#include "platform/tracery/DRFont.h"

void DRFontGetGlyphsForUnichars(const DRFont* font, const char16_t* characters, uint16_t* glyphs,
                                PLIndex count) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont || !characters || !glyphs || count <= 0) return;
  const CharacterMap& map = parserFont->face.characters();
  const std::u16string_view text(characters, size_t(count));
  for (size_t i = 0; i < text.size();) *glyphs++ = map.glyph(PLNextCodePoint(text, i));
}

TPLRef<PLCharacterSet> DRFontCopyCharacterSet(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return nullptr;
  PLMutableCharacterSet set;
  char32_t first = 0, end = 0;
  parserFont->face.characters().forEach([&](char32_t character, uint16_t) {
    if (character != end) {
      if (end > first) set.addRange(first, end - 1);
      first = character;
    }
    end = character + 1;
  });
  if (end > first) set.addRange(first, end - 1);
  return PLCharacterSetImmutableCopy(&set);
}

PLIndex DRFontGetMaxUnichars(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  return parserFont ? PLIndex(parserFont->face.glyphCharacters().mostUnits()) : 0;
}

PLIndex DRFontGetUnicharsForGlyph(const DRFont* font, uint16_t glyph, char16_t* characters) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont || !characters) return 0;
  char16_t* end = characters;
  for (char32_t character : parserFont->face.glyphCharacters().of(glyph))
    end += PLEncodeUTF16(character, end);
  return end - characters;
}

uint16_t DRFontGetGlyphWithGlyphName(const DRFont* font, const PLString* name) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont || !name) return 0;
  const auto face = parserFont->freeType->lock();
  return face && FT_HAS_GLYPH_NAMES(face) ? uint16_t(FT_Get_Name_Index(face, name->utf8().c_str())) : 0;
}

TPLRef<PLString> DRFontCopyGlyphNameForGlyph(const DRFont* font, uint16_t glyph) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont || glyph >= parserFont->face.glyphCount) return nullptr;
  const auto face = parserFont->freeType->lock();
  char name[256];
  if (!face || !FT_HAS_GLYPH_NAMES(face) || FT_Get_Glyph_Name(face, glyph, name, sizeof name) || !name[0])
    return nullptr;
  return PLString::MakeUTF8(name);
}

std::optional<DRCharacterCollection> DRFontGetCharacterCollection(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return {};
  const auto face = parserFont->freeType->lock();
  const char *registry = nullptr, *ordering = nullptr;
  FT_Int supplement = 0;
  if (!face || FT_Get_CID_Registry_Ordering_Supplement(face, &registry, &ordering, &supplement)) return {};
  if (!registry || !ordering) return {};
  return DRCharacterCollection{PLString::MakeUTF8(registry), PLString::MakeUTF8(ordering), supplement};
}

uint16_t DRFont::glyphForCID(uint32_t cid) const {
  const auto& glyphs = *fGlyphsByCID.get([this] {
    auto table = std::make_unique<std::vector<uint16_t>>();
    const auto face = parserFont->freeType->lock();
    for (unsigned glyph = 0; face && glyph < parserFont->face.glyphCount; ++glyph) {
      FT_UInt number = 0;
      if (FT_Get_CID_From_Glyph_Index(face, glyph, &number)) break;
      if (number > 0xFFFF) continue;
      if (number >= table->size()) table->resize(number + 1);
      if ((*table)[number] == 0) (*table)[number] = uint16_t(glyph);
    }
    return table;
  });
  return cid < glyphs.size() ? glyphs[cid] : 0;
}

std::optional<uint16_t> DRFontGetGlyphForCID(const DRFont* font, uint32_t cid) {
  if (!DRFontGetParserFont(font) || !DRFontGetCharacterCollection(font)) return {};
  const uint16_t glyph = font->glyphForCID(cid);
  return glyph || cid == 0 ? std::optional(glyph) : std::nullopt;
}
