/*
 * Chooses a script and language system once, at construction, and then turns feature tags into
 * lookup indices. The choice moves from the script's own table to a default, and from the language
 * through its fallbacks to the default language system. The queries go from the features of that
 * language system to the feature list and, for lookups, through the font's substitutions. A table
 * whose header or lists are unusable leaves the object empty.
 */
#include "faces/tables/GCommon.h"

#include "core/locale/LanguageSystems.h"
#include "faces/tables/ScriptTags.h"

namespace OTL {
namespace {

constexpr uint32_t kDefaultScript = Tag("DFLT");
constexpr int kMaxLanguageFallbacks = 8;  // against a circle in the table of fallbacks

bool IsVerticalFeature(uint32_t tag) { return tag == Tag("vert") || tag == Tag("vrt2"); }

}  // namespace

GCommon::GCommon(Kind kind, const Font& font, TableView table, const GDEF& gdef, uint32_t scriptTag,
                 uint32_t langSysTag)
    : fKind(kind), fFont(font), fGDEF(gdef) {
  if (!HasLayoutHeader(table)) return;
  fFeatures = GetFeatureListTable(table);
  fLookups = GetLookupListTable(table);
  if (!fFeatures || !fLookups) return;
  // Set only once both lists are there, so that the object tests false otherwise, and before the
  // selection, which reads the scripts from it.
  fTable = table;
  InitLangSysTable(scriptTag, langSysTag);
  // Fonts often give vertical forms to one script only, but they are for all vertical text.
  if (kind == Kind::GSUB && font.isVertical && fFoundLanguage && LacksVerticalForms()) InitLangSysTable(0, 0);
}

void GCommon::InitLangSysTable(uint32_t scriptTag, uint32_t langSysTag) {
  const ScriptTable script = SelectScript(scriptTag ? OldestScriptTag(scriptTag) : Tag("latn"));
  if (!script) return;
  // Each round that does not find the language tries its fallback. When none is left, the default
  // that SelectLangSys has stored remains.
  for (int i = 0; i < kMaxLanguageFallbacks && SelectLangSys(script, langSysTag); ++i) {
    langSysTag = FallbackForLangSysTag(langSysTag);
    if (!langSysTag) return;
  }
}

// The Script table of the newest tag, or that of the oldest, or 'DFLT'.
ScriptTable GCommon::SelectScript(uint32_t oldestTag) {
  const TagList scripts = GetScriptListTable(fTable);
  ScriptTable selected;
  uint32_t versionedTag = 0;
  for (const TagRecord& record : scripts.records) {
    const ScriptTable script(scripts.table.from(record.offset));
    // Damage ends the search but keeps the script selected so far.
    if (!script) break;
    const uint32_t tag = record.tag;
    const bool isVersioned = IsVersionedScriptTag(tag) && OldestScriptTag(tag) == oldestTag;
    // A versioned tag replaces whatever was selected, and the oldest tag does not replace a
    // versioned one. In tag order 'dev2' comes before 'deva', so the later 'deva' leaves it in
    // place.
    if (isVersioned || (tag == oldestTag && !versionedTag)) {
      selected = script;
      fScriptTag = oldestTag;
      if (isVersioned) fVersionedScriptTag = versionedTag = tag;
    } else if (tag == kDefaultScript && !selected) {
      // Only provisional: a record of the wanted script that comes later still replaces it, as
      // 'latn' does behind 'DFLT'.
      selected = script;
      fScriptTag = kDefaultScript;
    }
  }
  // With nothing suitable, such a font gets its first script, whichever that is.
  if (!selected && fFont.ignoresScriptAnalysis && !scripts.records.empty()) {
    selected = ScriptTable(scripts.table.from(scripts.records[0].offset));
    if (selected) fScriptTag = scripts.records[0].tag;
  }
  return selected;
}

// True when the language is still to be found: its fallback may be there.
bool GCommon::SelectLangSys(const ScriptTable& script, uint32_t langSysTag) {
  if (script.DefaultLangSysOffset()) {
    const LangSysTable langSys = script.LangSysAt(script.DefaultLangSysOffset());
    if (!langSys) return false;
    // Stored before the records are searched, so that a language that is not found still has a
    // language system.
    fLangSys = langSys;
    // Tag 0 asks for the default itself, so the search is over.
    if (!langSysTag) {
      fFoundLanguage = true;
      return false;
    }
  }
  for (const TagRecord& record : script.LangSysRecords()) {
    if (!record.offset) continue;
    const LangSysTable langSys = script.LangSysAt(record.offset);
    if (!langSys) return false;
    if (record.tag == langSysTag) {
      fLangSys = langSys;
      fFoundLanguage = true;
      return false;
    }
    // A record with tag 0 serves as the default while the search goes on.
    if (!record.tag) fLangSys = langSys;
  }
  return langSysTag != 0;
}

// True makes the constructor select again with both tags 0, which means 'latn' and its default
// language.
bool GCommon::LacksVerticalForms() const {
  const auto isVertical = [](const TagRecord& record) { return IsVerticalFeature(record.tag); };
  // If the font has no vertical feature at all, another script would not help, and the first
  // choice stays.
  if (std::none_of(fFeatures.records.begin(), fFeatures.records.end(), isVertical)) return false;
  bool found = false;
  IterateFeatureTables(fTable, fLangSys, [&](uint32_t tag, const FeatureTable&, bool& stop) {
    found = stop = IsVerticalFeature(tag);
    return true;
  });
  return !found;
}

PlannedLookups GCommon::GetLookups(const FeatureBuffer& features, bool withRequiredFeature) const {
  PlannedLookups lookups;
  if (!fLangSys) return lookups;
  if (withRequiredFeature) AddLookups(fLangSys.RequiredFeatureIndex(), 0, lookups);
  for (const auto& [tag, value] : features) {
    if (!value) continue;
    for (const uint16_t index : fLangSys.FeatureIndices()) {
      if (index < fFeatures.records.size() && fFeatures.records[index].tag == tag) {
        // Requested values count from 1 and alternates from 0: a value of 3 takes alternate 2.
        AddLookups(index, uint16_t(value - 1), lookups);
        // Only the first feature with this tag in the language system counts.
        break;
      }
    }
  }
  // Lookups apply in the order of the lookup list, not of the features asked for: 7, 2, 7 becomes
  // 2, 7. Sorting also brings equal entries together for unique. A lookup wanted with two
  // different alternates stays twice.
  std::sort(lookups.begin(), lookups.end());
  lookups.erase(std::unique(lookups.begin(), lookups.end()), lookups.end());
  return lookups;
}

const PlannedLookups& GCommon::LookupsOf(const FeatureTags& tags) const {
  return fLookupsOfTags.get({tags[0], tags}, [&] {
    // The list ends at the first 0, or takes all seven tags if there is none. Each is turned on
    // with value 1.
    return GetLookups({tags.begin(), std::ranges::find(tags, 0u)});
  });
}

bool GCommon::HasFeature(uint32_t tag) const {
  for (const uint16_t index : fLangSys.FeatureIndices()) {
    if (index >= fFeatures.records.size()) break;
    if (fFeatures.records[index].tag == tag) return true;
  }
  return false;
}

void GCommon::AddLookups(size_t featureIndex, uint16_t alternate, PlannedLookups& lookups) const {
  // Also drops the index 0xFFFF, by which a language system says that it has no required feature.
  if (featureIndex >= fFeatures.records.size()) return;
  FeatureTable feature(fFeatures.table.from(fFeatures.records[featureIndex].offset));
  if (fFont.substitutions) {
    const auto substitute = fFont.substitutions->find(uint16_t(featureIndex));
    // The substitute takes the place of the whole feature table; its lookups are not added to the
    // usual ones.
    if (substitute != fFont.substitutions->end()) feature = substitute->second;
  }
  for (const uint16_t lookup : feature.LookupIndices()) {
    if (lookup < fLookups.records.size()) lookups.push_back({lookup, alternate});
  }
}

FeatureList GCommon::GetFeatures() const {
  FeatureList tags;
  for (const uint16_t index : fLangSys.FeatureIndices()) {
    if (index >= fFeatures.records.size()) break;
    tags.push_back(fFeatures.records[index].tag);
  }
  // FeatureList::Has searches by halves and needs ascending tags.
  std::sort(tags.begin(), tags.end());
  return tags;
}

LookupTable GCommon::LookupAt(size_t index) const {
  return index < fLookups.records.size() ? LookupTable(fLookups.table.from(fLookups.records[index]))
                                         : LookupTable();
}

}  // namespace OTL
