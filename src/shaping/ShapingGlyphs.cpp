/*
 * Collects glyphs in two sets, one for text in a default language system and one for text in any
 * language. A font with a morph table is asked for its glyphs first, and may be done with that.
 * Otherwise the font's language systems are gone through, and each adds what the script's engine
 * handles and what the lookups of its possible features touch. The tags of those systems are
 * gathered on the way and put in order at the end.
 */
#include "shaping/ShapingGlyphs.h"

#include <algorithm>

#include "core/locale/LanguageSystems.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/features/RequestedOTFeatures.h"
#include "shaping/FontLanguageSystems.h"
#include "shaping/TShapingEngine.h"
#include "shaping/engines/khmer/KhmerClassTable.h"
#include "shaping/engines/thai/ThaiClassTable.h"
#include "shaping/engines/universal/UniversalClassTable.h"
#include "vxt/TVXTMorphTable.h"

namespace {

using VisitGlyphs = OTL::GSUB::VisitGlyphs;

void AddHangulToneMarks(const TBaseFont& face, const VisitGlyphs& visit) {
  uint16_t marks[2];
  // The two characters are U+302E and U+302F. Glyph 0 means that the font lacks one, and must not
  // be noted as a glyph that shaping changes.
  face.GetGlyphsForCharacterRange({0x302E, std::ssize(marks)}, marks);
  for (const uint16_t mark : marks) {
    if (mark) visit(mark, mark);
  }
}

// The glyphs that the script's engine reorders or assigns features to.
void AddGlyphsOfEngine(const TBaseFont& face, uint32_t scriptTag, const VisitGlyphs& visit) {
  switch (scriptTag) {
    case Tag("hang"):
      return AddHangulToneMarks(face, visit);
    case Tag("khmr"):
      return GetKhmerClassTable().AddShapingGlyphs(face, visit);
    case Tag("lao "):
      return GetLaoClassTable().AddShapingGlyphs(face, visit);
    case Tag("thai"):
      return GetThaiClassTable().AddShapingGlyphs(face, visit);
    case Tag("DFLT"):
      return;
    default:
      UniversalClassTable::AddShapingGlyphsForScript(face, scriptTag, visit);
  }
}

// Those of the font's features that may apply to text: all that engines use, and what the font is set to.
OTL::PlannedLookups LookupsOfAllText(const TFont& font, const OTL::GSUB& gsub) {
  const OTL::FeatureList offered = gsub.GetFeatures();
  OTL::FeatureBuffer features;
  for (const uint32_t tag : offered) {
    // Compares with the last tag added only, so repeats are dropped where they follow each other
    // in the table's list.
    const bool isNew = features.empty() || features.back().tag != tag;
    if (isNew && IsOTFeatureTurnedOnByShapingEngine(tag)) features.push_back({tag, 1});
  }
  ConvertSettingsToOTFeatures(offered, font.GetFeatureSettings(), font.IsVertical(), features, nullptr,
                              nullptr, FeatureDefaults::Apply);
  return gsub.GetLookups(features, true);
}

void AddLanguageSystem(uint32_t tag, std::vector<uint32_t>& tags) {
  for (const uint32_t each : LangSysTagsWithFallback(tag)) tags.push_back(each);
  tags.push_back(tag);
}

// Of a table that can't tell, any glyph may be changed. It is then for shaping to find the damage.
void AddGlyphsOfMorphTable(const TFont& font, FoundShapingGlyphs& found) {
  const auto add = [&](uint16_t first, uint16_t last) { OTL::AddGlyphs(found.inAnyLanguage, first, last); };
  if (!TVXTMorphTable::AddShapingGlyphs(font, add)) add(0, kNoGlyph);
  // The morph table is not asked about languages, so both sets are the same.
  found.inDefaultLanguage = found.inAnyLanguage;
}

}  // namespace

FoundShapingGlyphs FindShapingGlyphs(const TFont& font) {
  FoundShapingGlyphs found;
  const TBaseFont* const face = font.GetBaseFont();
  if (!face || face->GetShapingType() == ShapingType::None) return found;
  if (face->GetCommonTable(Tag("amor"))) {
    AddGlyphsOfMorphTable(font, found);
    // A font that needs both kinds of shaping goes on, and the glyphs of 'GSUB' join those of the
    // morph table.
    if (face->GetShapingType() == ShapingType::Morph || !FontRequiresOpenTypeShaping(font)) return found;
  }
  // Lookups are taken once for each set, not once in all. If lookup 5 came first in a language's
  // own system and one list served both, the default system would skip it, and its glyphs would be
  // missing from inDefaultLanguage.
  SeenLookups seenInDefault, seenInAny;
  IterateLanguageSystems(font, [&](uint32_t, uint32_t langSys, const OTL::GSUB& gsub) {
    const VisitGlyphs add = [&](uint16_t first, uint16_t last) {
      OTL::AddGlyphs(found.inAnyLanguage, first, last);
      if (!langSys) OTL::AddGlyphs(found.inDefaultLanguage, first, last);
    };
    if (langSys) AddLanguageSystem(langSys, found.languageSystems);
    AddGlyphsOfEngine(*face, gsub.ScriptTag(), add);
    SeenLookups& seen = langSys ? seenInAny : seenInDefault;
    if (gsub.AddShapingGlyphs(seen.TakeNewOf(LookupsOfAllText(font, gsub)), add)) return true;
    found.inDefaultLanguage = found.inAnyLanguage = {};
    return false;
  });
  std::ranges::sort(found.languageSystems);
  // Finds repeats among neighbours only, so the list must be sorted first. Languages that share a
  // fallback have each added it.
  const auto repeated = std::ranges::unique(found.languageSystems);
  found.languageSystems.erase(repeated.begin(), repeated.end());
  return found;
}
