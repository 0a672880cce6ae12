#include "shaping/ShapingGlyphs.h"

#include <algorithm>

#include "core/locale/LanguageSystems.h"
#include "shaping/otl/LayoutTables.h"

namespace {

// The tags that fonts have for languages, in any script.
std::vector<uint32_t> LanguageSystemsOf(TableView gsub) {
  std::vector<uint32_t> tags;
  OTL::IterateScriptTables(gsub, [&](uint32_t, const OTL::ScriptTable& script, bool&) {
    const auto languages = script.LangSysRecords();
    // Only scripts of a damaged table have more languages than it has bytes.
    if (tags.size() + languages.size() > gsub.size()) return false;
    for (const OTL::TagRecord& language : languages) tags.push_back(language.tag);
    return true;
  });
  const auto makeUnique = [&] {
    std::ranges::sort(tags);
    tags.erase(std::unique(tags.begin(), tags.end()), tags.end());
  };
  makeUnique();
  for (size_t i = 0, count = tags.size(); i < count; ++i) {
    const auto withFallback = LangSysTagsWithFallback(tags[i]);
    tags.insert(tags.end(), withFallback.begin(), withFallback.end());
  }
  makeUnique();
  return tags;
}

}  // namespace

// Not built yet: which glyphs the lookups of 'GSUB' and the subtables of 'morx' begin with. Until then every
// glyph of a font that has one of these tables counts.
FoundShapingGlyphs FindShapingGlyphs(const TFont& font) {
  FoundShapingGlyphs found;
  const TBaseFont* face = font.GetBaseFont();
  if (!face || face->GetShapingType() == ShapingType::None) return found;
  found.inDefaultLanguage.fill(~uint64_t(0));
  found.inAnyLanguage.fill(~uint64_t(0));
  if (face->GetShapingType() == ShapingType::OpenType)
    found.languageSystems = LanguageSystemsOf(face->GetCommonTable(Tag("GSUB")));
  return found;
}
