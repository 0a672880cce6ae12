/*
 * Decides which GSUB lookups are converted, for which feature settings and in what order. Plan
 * goes through the lookups of the features map with the features and language systems that use
 * them, and Add turns each use into no entry, one or several. Positional lookups are gathered
 * apart and stand in the plan as a single joining entry. Once all uses are known, the plan is
 * sorted into Arabic stages if it needs them. Anything that can't be expressed yields no plan at
 * all, rather than a partial one.
 */
#include "conversion/LookupPlan.h"

#include "core/locale/LanguageSystems.h"
#include "faces/tables/SubstitutionSubtable.h"
#include "platform/plinth/PLArray.h"

namespace {

constexpr uint16_t kLanguageFeatureType = 39;
// Chinese language systems go by the locale, and that of Norwegian is found by its macrolanguage.
constexpr std::u16string_view kFurtherLanguages[] = {
    u"zh-Hans", u"zh-Hant", u"zh-Hant-HK", u"zh-Hant-MO", u"zh-HK", u"zh-MO", u"zh-TW", u"nb", u"bs"};
// As the type is exclusive, the chain gets no extra "off" setting with the next selector for it.
constexpr PseudoFeature kJoiningFeature{0, 0, kExclusiveType | kOnByDefault | kHorizontalOnly};

// Tags of language systems have three letters, with a few exceptions, and those of features four.
bool IsLanguageKey(FeatureKey key) { return (key & 0xFF) == ' '; }

// Null for other features, so this also serves as the test for a positional one.
std::vector<OTL::LookupSubtable> ArabicLookups::*SlotOfPositionalFeature(FeatureKey key) {
  switch (key) {
    case Tag("init"):
      return &ArabicLookups::initLookups;
    case Tag("medi"):
      return &ArabicLookups::mediLookups;
    case Tag("fina"):
      return &ArabicLookups::finaLookups;
    case Tag("isol"):
      return &ArabicLookups::isolLookups;
    default:
      return nullptr;
  }
}

// Arabic shaping applies its features in stages, and the lookups of each stage in their order. The other
// scripts have one stage.
int ArabicStageOf(FeatureKey key) {
  // The numbers matter only for sorting. Lookups of language systems share the first stage with
  // ccmp, and features that aren't named here come last.
  switch (key) {
    case Tag("ccmp"):
      return 0;
    case Tag("rlig"):
      return 2;
    case Tag("rclt"):
    case Tag("calt"):
      return 3;
    default:
      return IsLanguageKey(key) ? 0 : SlotOfPositionalFeature(key) ? 1 : 4;
  }
}

class LookupPlanner {
 public:
  LookupPlanner(const OTL::LookupListTable& list, OTFeaturesMap& map, ConversionLimits& limits)
      : fList(list), fMap(map), fLimits(limits) {}

  std::optional<LookupPlan> Plan() && {
    // Takes the list out of the map, which is left without it. The temporary lives until the loop
    // ends.
    for (const auto& [index, keys] : std::exchange(fMap.lookupFeatures, {})) {
      for (auto key = keys.begin(); key != keys.end(); ++key) {
        const auto next = std::next(key);
        // Refuses a lookup if a language system comes right before a feature among its keys.
        if (IsLanguageKey(*key) && next != keys.end() && !IsLanguageKey(*next)) return std::nullopt;
        if (!Add(index, *key)) return std::nullopt;
      }
    }
    const auto& arabic = fPlan.arabic;
    // The isolated forms may be missing, but the other three are required once any positional
    // feature is there.
    if (arabic && (arabic->initLookups.empty() || arabic->mediLookups.empty() || arabic->finaLookups.empty()))
      return std::nullopt;
    if (!OrderArabicFeatures()) return std::nullopt;
    return std::move(fPlan);
  }

 private:
  bool Add(uint16_t index, FeatureKey key) {
    if (IsLanguageKey(key)) {
      // One entry for each language. If no language leads to this system, the list is empty and
      // the lookup is left out without an error.
      return std::ranges::all_of(SelectorsOfLanguages(key), [&](uint16_t selector) {
        return AddLookup(index, key, {kLanguageFeatureType, selector, kExclusiveType});
      });
    }
    if (SlotOfPositionalFeature(key)) return AddPositionalLookup(index, key);
    PseudoFeature feature{};
    const VXTEquivalent equivalent = ConvertOTFeatureToVXTFeature(key, feature);
    // A feature without an equivalent is dropped and the plan goes on. Any other answer ends it.
    return equivalent == VXTEquivalent::Feature ? AddLookup(index, key, feature)
                                                : equivalent == VXTEquivalent::None;
  }

  // Of the languages that text must be in for the font to use this language system.
  const std::vector<uint16_t>& SelectorsOfLanguages(FeatureKey langSys) {
    // The result is kept, because several lookups may share a language system and each language
    // must get its tag and selector once per system.
    const auto [found, isNew] = fLanguageSelectors.try_emplace(langSys);
    if (!isNew) return found->second;
    const auto add = [&](const PLString* language) {
      constexpr size_t kStepsPerLanguage = 1 << 12;
      // The refusal isn't reported from here, but the count of steps only grows, so later calls to
      // Spend fail as well. At 4096 steps each, 8192 languages would use up the whole limit of 1
      // << 25.
      if (!fLimits.Spend(kStepsPerLanguage)) return;
      uint32_t used = ScriptAndLangSysFromCanonicalLanguage(language).langSys;
      while (used && !fMap.featureScripts.contains(used)) used = FallbackForLangSysTag(used);
      // The loop above stops at the first system in the chain of fallbacks that the font has, or
      // at 0. A language counts only if that is the system asked for, not one further along.
      if (used != langSys) return;
      fMap.languageTags.push_back(PLShare(language));
      // Selectors are positions in languageTags, counted from 1: the size right after the tag was
      // added.
      found->second.push_back(uint16_t(fMap.languageTags.size()));
    };
    for (const std::u16string_view language : kFurtherLanguages) add(PLString::Make(language));
    if (const auto languages = LanguagesWithLangSysTag(langSys))
      for (const PLTypeRef language : *languages) add(PLCast<PLString>(language));
    return found->second;
  }

  // The joining subtable takes the place of the first of these.
  bool AddPositionalLookup(uint16_t index, FeatureKey key) {
    const OTL::LookupTable lookup = LookupOfList(fList, index);
    const OTL::LookupSubtable subtable = OTL::ResolveLookupSubtableWithIndex(lookup, 0);
    if (!IsUsedByArabic(key) || lookup.SubtableCount() != 1 || !subtable.type) return false;
    if (!fPlan.arabic) {
      fPlan.arabic.emplace();
      // The entry carries the key of the first positional feature, so sorting puts it in stage 1.
      fPlan.lookups.push_back({key, kJoiningFeature});
    }
    (*fPlan.arabic.*SlotOfPositionalFeature(key)).push_back(subtable);
    return true;
  }

  bool AddLookup(uint16_t index, FeatureKey key, PseudoFeature feature) {
    const OTL::LookupTable lookup = LookupOfList(fList, index);
    const uint16_t type = OTL::ResolveLookupSubtableWithIndex(lookup, 0).type;
    const bool mayHaveSeveral = type == OTL::kAlternateSubstitution || type == OTL::kChainedSubstitution;
    // Type 0 means that no first subtable could be resolved.
    if (!type || (lookup.SubtableCount() > 1 && !mayHaveSeveral)) return false;
    LookupInfo info{key, feature, index, fMap.lookupDirections[index],
                    fMap.featureScripts[key].contains(Tag("DFLT"))};
    fPlan.lookups.push_back(info);
    if (type != OTL::kAlternateSubstitution) return true;

    const auto alternates = MostAlternates(lookup);
    if (!alternates || !fLimits.Spend(fLimits.kStepsPerRecord * *alternates)) return false;
    // The entry added above keeps its own selector, and the copies go from 2 up. With at most 3
    // alternates that adds selectors 2 and 3; without numbered values it adds none.
    for (size_t selector = 2; feature.flags & kValueIsSelector && selector <= *alternates; ++selector) {
      info.feature.selector = uint16_t(selector);
      fPlan.lookups.push_back(info);
    }
    return true;
  }

  // The size of the largest AlternateSet; nothing for a damaged lookup.
  std::optional<size_t> MostAlternates(const OTL::LookupTable& lookup) {
    size_t most = 0;
    for (size_t i = 0; i < lookup.SubtableCount(); ++i) {
      const auto [table, type] = OTL::ResolveLookupSubtableWithIndex(lookup, i);
      const OTL::SubstitutionSubtable sets(table);
      const auto measure = [&](uint16_t, size_t index) {
        const auto set = sets.ListAt(index);
        most = std::max(most, set.records.size());
        // A damaged set stops the walk, which then makes the whole lookup fail.
        return bool(set);
      };
      if (type != OTL::kAlternateSubstitution && type != OTL::kSingleSubstitution) return std::nullopt;
      // The single step makes subtables with an empty Coverage count too, since they may be
      // repeated many times.
      if (!fLimits.Spend(1) || !sets.HoldsValues() || !fLimits.ForEachCoveredGlyph(sets.Coverage(), measure))
        return std::nullopt;
    }
    return most;
  }

  bool IsUsedByArabic(FeatureKey key) { return fMap.featureScripts[key].contains(Tag("arab")); }

  // Every use of a lookup has one place, so this is false when another script would notice.
  bool OrderArabicFeatures() {
    const auto isArabic = [&](const LookupInfo& info) { return IsUsedByArabic(info.key); };
    if (std::ranges::none_of(fPlan.lookups, isArabic)) return true;
    // The sort has to be stable, so that lookups within a stage keep the order in which they were
    // planned.
    std::ranges::stable_sort(fPlan.lookups, {},
                             [](const LookupInfo& info) { return ArabicStageOf(info.key); });
    std::map<uint32_t, int> lastLookups;  // by script
    for (const LookupInfo& info : fPlan.lookups) {
      if (info.index == LookupInfo::kJoining) continue;
      for (const uint32_t script : fMap.featureScripts[info.key]) {
        int& last = lastLookups[script];
        // If a Latin feature in stage 3 uses lookup 2 and one in stage 4 uses lookup 1, sorting
        // puts 2 before 1 and the plan is refused. Equal indices pass, as numbered alternates
        // repeat their lookup.
        if (script != Tag("arab") && script != Tag("DFLT") && info.index < last) return false;
        last = info.index;
      }
    }
    return true;
  }

  const OTL::LookupListTable& fList;
  OTFeaturesMap& fMap;
  ConversionLimits& fLimits;
  LookupPlan fPlan;
  std::unordered_map<FeatureKey, std::vector<uint16_t>> fLanguageSelectors;
};

}  // namespace

// Changes the map: its lookupFeatures are used up, and languageTags grows by the languages that
// got a selector.
std::optional<LookupPlan> PlanLookups(const OTL::LookupListTable& list, OTFeaturesMap& map,
                                      ConversionLimits& limits) {
  return LookupPlanner(list, map, limits).Plan();
}
