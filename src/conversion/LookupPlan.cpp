#include "conversion/LookupPlan.h"

#include "conversion/SubstitutionSubtable.h"
#include "core/locale/LanguageSystems.h"
#include "platform/plinth/PLArray.h"

namespace {

constexpr uint16_t kLanguageFeatureType = 39;
constexpr PseudoFeature kJoiningFeature{0, 0, kExclusiveType | kOnByDefault | kHorizontalOnly};

// Tags of language systems have three letters, with a few exceptions, and those of features four.
bool IsLanguageKey(FeatureKey key) { return (key & 0xFF) == ' '; }

OTL::LookupSubtable ArabicLookups::*SlotOfPositionalFeature(FeatureKey key) {
  switch (key) {
    case Tag("init"):
      return &ArabicLookups::initLookup;
    case Tag("medi"):
      return &ArabicLookups::mediLookup;
    case Tag("fina"):
      return &ArabicLookups::finaLookup;
    case Tag("isol"):
      return &ArabicLookups::isolLookup;
    default:
      return nullptr;
  }
}

class LookupPlanner {
 public:
  LookupPlanner(const OTL::LookupListTable& list, OTFeaturesMap& map, ConversionLimits& limits)
      : fList(list), fMap(map), fLimits(limits) {}

  std::optional<LookupPlan> Plan() && {
    for (const auto& [index, keys] : std::exchange(fMap.lookupFeatures, {})) {
      for (auto key = keys.begin(); key != keys.end(); ++key) {
        const auto next = std::next(key);
        if (IsLanguageKey(*key) && next != keys.end() && !IsLanguageKey(*next)) return std::nullopt;
        if (!Add(index, *key)) return std::nullopt;
      }
    }
    if (fAllFlags & kReplacesVerticalForms)
      std::erase_if(fPlan.lookups, [](const LookupInfo& info) { return info.key == Tag("vert"); });
    if (const auto& arabic = fPlan.arabic) {
      if (!arabic->initLookup.table || !arabic->mediLookup.table || !arabic->finaLookup.table)
        return std::nullopt;
      if (!OrderArabicFeatures()) return std::nullopt;
    }
    return std::move(fPlan);
  }

 private:
  bool Add(uint16_t index, FeatureKey key) {
    if (IsLanguageKey(key)) {
      const uint16_t selector = SelectorOfLanguage(key);
      return selector && AddLookup(index, key, {kLanguageFeatureType, selector, kExclusiveType});
    }
    if (SlotOfPositionalFeature(key)) return AddPositionalLookup(index, key);
    PseudoFeature feature{};
    const VXTEquivalent equivalent = ConvertOTFeatureToVXTFeature(key, feature);
    if (equivalent != VXTEquivalent::Feature) return equivalent == VXTEquivalent::None;
    fAllFlags |= feature.flags;
    return AddLookup(index, key, feature);
  }

  // 0 for an unknown language.
  uint16_t SelectorOfLanguage(FeatureKey langSys) {
    auto& tags = fMap.languageTags;
    uint16_t& selector = fLanguageSelectors[langSys];
    if (selector) return selector;
    const auto languages = LanguagesWithLangSysTag(langSys);
    const auto* const language = languages && languages->count() ? languages->at<PLString>(0) : nullptr;
    if (!language || !fLimits.Spend(tags.size())) return 0;
    const auto found = std::ranges::find_if(tags, [&](const auto& tag) { return PLEqual(tag, language); });
    selector = uint16_t(found - tags.begin() + 1);
    if (found == tags.end()) tags.push_back(PLShare(language));
    return selector;
  }

  // The joining subtable takes the place of the first of these.
  bool AddPositionalLookup(uint16_t index, FeatureKey key) {
    const OTL::LookupTable lookup = LookupOfList(fList, index);
    const OTL::LookupSubtable subtable = OTL::ResolveLookupSubtableWithIndex(lookup, 0);
    if (!IsUsedByArabic(key) || lookup.SubtableCount() != 1 || !subtable.type) return false;
    if (!fPlan.arabic) {
      fPlan.arabic.emplace();
      fPlan.lookups.push_back({key, kJoiningFeature});
    }
    *fPlan.arabic.*SlotOfPositionalFeature(key) = subtable;
    return true;
  }

  bool AddLookup(uint16_t index, FeatureKey key, PseudoFeature feature) {
    const OTL::LookupTable lookup = LookupOfList(fList, index);
    const uint16_t type = OTL::ResolveLookupSubtableWithIndex(lookup, 0).type;
    const bool mayHaveSeveral = type == OTL::kAlternateSubstitution || type == OTL::kChainedSubstitution;
    if (!type || (lookup.SubtableCount() > 1 && !mayHaveSeveral)) return false;
    LookupInfo info{key, feature, index, fMap.lookupDirections[index] == ScriptDirection::RightToLeft};
    fPlan.lookups.push_back(info);
    if (type != OTL::kAlternateSubstitution) return true;

    const auto alternates = MostAlternates(lookup);
    if (!alternates || !fLimits.Spend(fLimits.kStepsPerRecord * *alternates)) return false;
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
      const SubstitutionSubtable sets(table);
      const auto measure = [&](uint16_t, size_t index) {
        const auto set = sets.ListAt(index);
        most = std::max(most, set.records.size());
        return bool(set);
      };
      if (type != OTL::kAlternateSubstitution && type != OTL::kSingleSubstitution) return std::nullopt;
      if (!fLimits.Spend(1) || !sets.HoldsValues() || !fLimits.ForEachCoveredGlyph(sets.Coverage(), measure))
        return std::nullopt;
    }
    return most;
  }

  bool IsUsedByArabic(FeatureKey key) { return fMap.featureScripts[key].contains(Tag("arab")); }

  // Arabic shaping applies 'rlig' before 'rclt' and 'calt', and those before the other features, whatever the
  // order of their lookups. Other scripts don't, so they can't share these features.
  bool OrderArabicFeatures() {
    constexpr FeatureKey kOrdered[] = {Tag("rlig"), Tag("rclt"), Tag("calt")};
    if (!IsUsedByArabic(Tag("rlig")) || !(IsUsedByArabic(Tag("rclt")) || IsUsedByArabic(Tag("calt"))))
      return true;
    for (const FeatureKey key : kOrdered) {
      if (fMap.featureScripts[key].size() > 1) return false;
    }
    const auto isOrdered = [&](const LookupInfo& info) { return std::ranges::count(kOrdered, info.key) > 0; };
    const auto first = std::ranges::find_if(fPlan.lookups, isOrdered);
    const auto end = std::stable_partition(first, fPlan.lookups.end(), isOrdered);
    std::stable_partition(first, end, [](const LookupInfo& info) { return info.key == Tag("rlig"); });
    return true;
  }

  const OTL::LookupListTable& fList;
  OTFeaturesMap& fMap;
  ConversionLimits& fLimits;
  LookupPlan fPlan;
  uint32_t fAllFlags = 0;
  std::unordered_map<FeatureKey, uint16_t> fLanguageSelectors;
};

}  // namespace

std::optional<LookupPlan> PlanLookups(const OTL::LookupListTable& list, OTFeaturesMap& map,
                                      ConversionLimits& limits) {
  return LookupPlanner(list, map, limits).Plan();
}
