// Vertical glyph forms of characters, by 'vert' and 'vrt2' or by a morph table.
#include <quillet/QLFont.h>
#include <quillet/QLStringAttributes.h>
#include <unicode/utf16.h>

#include <numeric>
#include <vector>

#include "core/TCharStreamUTF16.h"
#include "core/locale/Scripts.h"
#include "shaping/FontLanguageSystems.h"
#include "shaping/TOpenTypeMorph.h"
#include "shaping/TShapingEngine.h"

namespace {

// The first script of the font that has vertical forms. Fonts mostly have them once, for all text.
std::optional<int32_t> FindScriptForVerticalGlyphs(const TFont& font) {
  std::optional<int32_t> found;
  const TableView table = font.GetBaseFont()->GetCommonTable(Tag("GSUB"));
  // Scripts are tried in the order of the table, and the first with either feature ends the
  // search. The tag 'DFLT' is mapped to Common by hand.
  OTL::IterateScriptTables(table, [&](uint32_t tag, const OTL::ScriptTable&, bool& stop) {
    const OTL::FeatureList features = TLayoutTables::Of(font).GSUBFor(tag, 0).GetFeatures();
    stop = features.Has(Tag("vrt2")) || features.Has(Tag("vert"));
    if (stop) found = tag == Tag("DFLT") ? int32_t(USCRIPT_COMMON) : ScriptCodeForScriptTag(tag);
    return true;
  });
  return found;
}

void SubstituteWithOpenType(const QLFont* font, uint16_t* glyphs, PLIndex count) {
  const auto script = FindScriptForVerticalGlyphs(font->object);
  if (!script) return;
  // Scratch space that the view needs; the advances are thrown away. The substituted glyphs land
  // directly in the caller's array.
  std::vector<DRSize> advances{size_t(count)};
  TRunGlue view(font, glyphs, advances.data(), count, 0, nullptr, nullptr);
  PLRange all{0, count};
  if (const auto item = ItemizeCharacters(view, {*script, 0}, all))
    TOpenTypeMorph(view, nullptr, *item).ApplyVerticalGlyphs();
}

// A morph table has no feature that could be applied alone: the glyphs are shaped as a vertical line without
// ligatures.
void ShapeAsVerticalLine(const QLFont* font, const char16_t* characters, uint16_t* glyphs, PLIndex count) {
  const auto storage = _QLNativeGlyphStorage::newWithCount(count, count);
  // Without storage the glyphs keep their ordinary forms.
  if (!storage) return;
  std::copy_n(glyphs, count, storage->_glyphs);
  // Glyph i belongs to character i. Ligatures are turned off below to keep it so, because the copy
  // at the end takes the first count glyphs back in this order.
  std::iota(storage->_stringIndices, storage->_stringIndices + count, PLIndex(0));
  const auto dictionary = PLDictionary::Make({{kQLFontAttributeName, font},
                                              {kQLVerticalFormsAttributeName, kPLBooleanTrue},
                                              {kQLLigatureAttributeName, PLNumber::Make(0).get()}});
  const auto text = std::make_shared<TCharStreamUTF16>(characters, count);
  const TAttributes attributes(dictionary, text.get(), {0, count}, false);
  TLine line(text);
  line.AppendRun(PLMake<QLGlyphRun>(PLRange{0, count}, storage.get(), attributes));
  TRunGlue view(line);
  TShapingEngine::ShapeGlyphs(view, *text);
  std::copy_n(storage->_glyphs, count, glyphs);
}

}  // namespace

bool TShapingEngine::ApplyVerticalForms(const QLFont* font, const char16_t* characters, uint16_t* glyphs,
                                        PLIndex count) {
  // Fills in the ordinary glyphs first. One that no rule replaces stays as it is and does not make
  // the answer false.
  const bool isMapped = QLFontGetGlyphsForCharacters(font, characters, glyphs, count);
  const ShapingType type = font->object.GetBaseFont()->GetShapingType();
  if (type == ShapingType::None || count == 0) return isMapped;
  // Unmapped characters have glyph 0. They go through shaping as kNoGlyph, and the loop at the end
  // turns them back into 0.
  std::replace(glyphs, glyphs + count, uint16_t(0), uint16_t(kNoGlyph));
  if (type == ShapingType::OpenType) {
    SubstituteWithOpenType(font, glyphs, count);
  } else {
    ShapeAsVerticalLine(font, characters, glyphs, count);
  }
  // A low surrogate has no glyph to begin with.
  bool hasAll = isMapped;
  // For a surrogate pair mapped to {57, 0}, shaping sees {57, kNoGlyph}. The second entry becomes
  // 0 again, and since its character is a trail surrogate, the answer stays as it was. A kNoGlyph
  // at any other character makes it false.
  for (PLIndex i = 0; i < count; ++i) {
    if (glyphs[i] != kNoGlyph) continue;
    glyphs[i] = 0;
    hasAll &= U16_IS_TRAIL(characters[i]);
  }
  return hasAll;
}

bool QLFontGetVerticalGlyphsForCharacters(QLFontRef font, const char16_t* characters, uint16_t* glyphs,
                                          PLIndex count) {
  // ApplyVerticalForms uses the base font without checking it, so a font lacking one must be
  // turned away here. A count of 0 is let through and gets the answer of the plain mapping.
  const bool isSound = BaseFontOf(font) && characters && glyphs && count >= 0;
  return isSound && TShapingEngine::ApplyVerticalForms(font, characters, glyphs, count);
}
