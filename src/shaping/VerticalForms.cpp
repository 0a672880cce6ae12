// The glyphs that characters have in text that runs downward.
#include <quillet/QLFont.h>

#include <vector>

#include "core/locale/Scripts.h"
#include "shaping/FontLanguageSystems.h"
#include "shaping/TOpenTypeMorph.h"
#include "shaping/TShapingEngine.h"

namespace {

// The first script of the font that has vertical forms. Fonts mostly have them once, for all text.
std::optional<int32_t> FindScriptForVerticalGlyphs(const TFont& font) {
  std::optional<int32_t> found;
  const TableView table = font.GetBaseFont()->GetCommonTable(Tag("GSUB"));
  OTL::IterateScriptTables(table, [&](uint32_t tag, const OTL::ScriptTable&, bool& stop) {
    const OTL::FeatureList features = TLayoutTables::Of(font).GSUBFor(tag, 0).GetFeatures();
    stop = features.Has(Tag("vrt2")) || features.Has(Tag("vert"));
    if (stop) found = tag == Tag("DFLT") ? int32_t(USCRIPT_COMMON) : ScriptCodeForScriptTag(tag);
    return true;
  });
  return found;
}

}  // namespace

// Not built yet: fonts with tables of state machines, 'morx'.
bool TShapingEngine::ApplyVerticalForms(const QLFont* font, const char16_t* characters, uint16_t* glyphs,
                                        PLIndex count) {
  const bool isMapped = QLFontGetGlyphsForCharacters(font, characters, glyphs, count);
  if (font->object.GetBaseFont()->GetShapingType() != ShapingType::OpenType) return isMapped;
  std::replace(glyphs, glyphs + count, uint16_t(0), uint16_t(kNoGlyph));
  if (const auto script = FindScriptForVerticalGlyphs(font->object)) {
    std::vector<DRSize> advances{size_t(count)};
    TRunGlue view(font, glyphs, advances.data(), count, 0, nullptr, nullptr);
    PLRange all{0, count};
    TOpenTypeMorph morph(view, nullptr, {*script, 0}, all);
    if (morph) morph.ApplyVerticalGlyphs();
  }
  std::replace(glyphs, glyphs + count, uint16_t(kNoGlyph), uint16_t(0));
  return isMapped;
}

bool QLFontGetVerticalGlyphsForCharacters(QLFontRef font, const char16_t* characters, uint16_t* glyphs,
                                          PLIndex count) {
  const bool isSound = BaseFontOf(font) && characters && glyphs && count >= 0;
  return isSound && TShapingEngine::ApplyVerticalForms(font, characters, glyphs, count);
}
