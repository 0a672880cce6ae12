/*
 * Walks the scripts, language systems and features of a GSUB table, and records the direction and
 * feature keys of each lookup it meets and the scripts of each key. BuildFeaturesMap first turns
 * away feature variations, then one FeatureSurvey takes the scripts in turn, from AddScript
 * through AddLangSys to AddLookups. Its maps last across scripts, so later systems are checked
 * against earlier ones. A false from any step ends the survey and may leave the map partly filled.
 */
#include "conversion/OTFeaturesMap.h"

#include <optional>

#include "faces/tables/FeatureVariations.h"

namespace {

std::optional<ScriptDirection> DirectionOfSupportedScript(uint32_t script) {
  switch (script) {
    case Tag("DFLT"):
      return ScriptDirection::Any;
    case Tag("cher"):
    case Tag("cyrl"):
    case Tag("grek"):
    case Tag("hani"):
    case Tag("kana"):
    case Tag("latn"):
      return ScriptDirection::LeftToRight;
    case Tag("hebr"):
    case Tag("arab"):
      return ScriptDirection::RightToLeft;
    default:
      return std::nullopt;
  }
}

bool HasFeatureVariations(TableView gsub) {
  const TableView variations = OTL::GetFeatureVariationsTable(gsub);
  // The callback refuses the first condition set it is given, so a variations table without any is
  // accepted.
  return variations && !OTL::IterateConditionSetTables(
                           variations, [](const OTL::FeatureVariation&, bool&) { return false; });
}

class FeatureSurvey {
 public:
  FeatureSurvey(TableView gsub, OTFeaturesMap& map, ConversionLimits& limits)
      : fGSUB(gsub), fLookupCount(OTL::GetLookupListTable(gsub).records.size()), fMap(map), fLimits(limits) {}

  bool AddScript(uint32_t script, const OTL::ScriptTable& table) {
    const auto direction = DirectionOfSupportedScript(script);
    const auto add = [&](uint32_t language, const OTL::LangSysTable& langSys, bool&) {
      return AddLangSys({script, *direction, language}, langSys);
    };
    // The callback dereferences direction, so the test for a supported script has to come first.
    return direction && OTL::IterateLangSysTables(table, add);
  }

 private:
  struct System {
    uint32_t script;
    ScriptDirection direction;
    uint32_t language;
  };

  bool AddLangSys(const System& system, const OTL::LangSysTable& langSys) {
    constexpr uint16_t kNoRequiredFeature = 0xFFFF;
    if (!langSys || langSys.RequiredFeatureIndex() != kNoRequiredFeature) return false;
    if (!fLimits.Spend(fLimits.kStepsPerRecord)) return false;
    // A language that several scripts have is compared with the other languages of the first.
    const uint32_t peers = system.language
                               ? fLanguageScripts.try_emplace(system.language, system.script).first->second
                               : system.script;
    return OTL::IterateFeatureTables(
        fGSUB, langSys, [&](uint32_t tag, const OTL::FeatureTable& feature, bool&) {
          const Array<BE16>& lookups = feature.LookupIndices();
          if (tag == Tag("rvrn") || !fLimits.Spend(fLimits.kStepsPerRecord + lookups.size())) return false;
          // Languages may differ in 'locl', so it skips the comparison below and is filed under
          // the language's own tag.
          if (tag == Tag("locl")) return AddLookups(system, system.language, lookups);
          // The first system to bring a tag records its lookups, and later ones must list the same
          // in the same order: after {3, 5}, a list of {3} fails. If 'latn' and then 'cyrl' have
          // the same language, both are compared under 'latn'; a default system is compared under
          // its own script.
          const auto [known, isNew] = fScriptFeatures.try_emplace({peers, tag}, lookups);
          return isNew ? AddLookups(system, tag, lookups)
                       : std::ranges::equal(known->second, lookups, std::equal_to<uint16_t>());
        });
  }

  bool AddLookups(const System& system, FeatureKey key, const Array<BE16>& lookups) {
    for (const uint16_t lookup : lookups) {
      if (lookup >= fLookupCount || !fLimits.Spend(4 * fLimits.kStepsPerRecord)) return false;
      ScriptDirection& direction = fMap.lookupDirections[lookup];
      // A new map entry starts as Any and takes the first definite direction. A lookup used by
      // 'DFLT' and then 'latn' becomes LeftToRight, and 'arab' then fails; 'DFLT' after 'latn'
      // changes nothing.
      if (direction == ScriptDirection::Any) direction = system.direction;
      if (system.direction != ScriptDirection::Any && system.direction != direction) return false;
      fMap.lookupFeatures[lookup].insert(key);
      fMap.featureScripts[key].insert(system.script);
    }
    return true;
  }

  const TableView fGSUB;
  const size_t fLookupCount;
  OTFeaturesMap& fMap;
  ConversionLimits& fLimits;
  std::unordered_map<uint32_t, uint32_t> fLanguageScripts;
  std::map<std::pair<uint32_t, uint32_t>, Array<BE16>> fScriptFeatures;  // lookups by script and feature
};

}  // namespace

bool BuildFeaturesMap(TableView gsub, OTFeaturesMap& map, ConversionLimits& limits) {
  FeatureSurvey survey(gsub, map, limits);
  const auto add = [&](uint32_t script, const OTL::ScriptTable& table, bool&) {
    return survey.AddScript(script, table);
  };
  return !HasFeatureVariations(gsub) && OTL::IterateScriptTables(gsub, add);
}
