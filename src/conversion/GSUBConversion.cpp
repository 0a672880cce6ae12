// The chains of a morph table for a font's GSUB lookups: a flag bit for each feature setting, 32 to a chain.
#include "conversion/LookupConverter.h"
#include "core/Algorithms.h"

namespace {

class ChainAssembler {
 public:
  ChainAssembler(MorxTableBuilder& table, std::span<const LookupInfo> lookups) : fTable(table) {
    std::map<Setting, std::set<int>> indices;
    for (const LookupInfo& info : lookups) indices[SettingOf(info)].insert(info.index);
    std::map<std::set<int>, size_t> numbers;
    for (const auto& [setting, set] : indices)
      fLookupsOfSetting[setting] = numbers.try_emplace(set, numbers.size()).first->second;
  }

  MorxChainBuilder& Chain() { return fChain; }

  // Takes the first lookup off the list, with the uses of it that the same subtables can serve. Answers the
  // flags that turn those on.
  uint32_t TakeGroup(std::span<const LookupInfo>& lookups) {
    const LookupInfo& first = lookups.front();
    const MortFeatureEntry* const known = EntryOf(first);
    const MortFeatureEntry entry = known ? *known : NewFlag(first.feature);
    size_t count = 0;
    for (; count < lookups.size() && IsSameLookupAndKind(lookups[count], first); ++count) {
      const LookupInfo& info = lookups[count];
      if (const MortFeatureEntry* const own = EntryOf(info)) {
        if (own->enableFlags != entry.enableFlags) break;
        continue;
      }
      // A setting that shares a flag gets all lookups of the other one.
      if (known || fLookupsOfSetting[SettingOf(info)] != fLookupsOfSetting[SettingOf(first)]) break;
      AddEntries(info.feature, entry);
    }
    if (first.feature.flags & kOnByDefault) fChain.defaultFlags |= entry.enableFlags;
    lookups = lookups.subspan(count);
    return entry.enableFlags;
  }

  void CloseChain() {
    fChain.AddNoEffectExclusiveFeatures(fExclusiveTypes);
    fTable.Append(std::exchange(fChain, {}));
    fExclusiveTypes.clear();
    fNextFlag = 1;
  }

 private:
  using Setting = std::pair<uint16_t, uint16_t>;
  static Setting SettingOf(const LookupInfo& info) { return {info.feature.type, info.feature.selector}; }

  // Numbered alternates are different substitutions of one lookup.
  static bool IsSameLookupAndKind(const LookupInfo& a, const LookupInfo& b) {
    constexpr uint32_t kKind = kExclusiveType | kOnByDefault | kVerticalOnly | kHorizontalOnly;
    if (&a == &b) return true;
    return a.index == b.index && a.feature.type == b.feature.type && !(a.feature.flags & kValueIsSelector) &&
           !((a.feature.flags ^ b.feature.flags) & kKind);
  }

  const MortFeatureEntry* EntryOf(const LookupInfo& info) const {
    const auto found = std::ranges::find_if(fChain.features, [&](const MortFeatureEntry& entry) {
      return Setting(entry.type, entry.setting) == SettingOf(info);
    });
    return found != fChain.features.end() ? found : nullptr;
  }

  // The settings of an exclusive type turn each other off.
  MortFeatureEntry NewFlag(const PseudoFeature& feature) {
    if (!fNextFlag) CloseChain();
    MortFeatureEntry entry{feature.type, feature.selector, fNextFlag, UINT32_MAX};
    fNextFlag <<= 1;
    if (!(feature.flags & kExclusiveType)) return entry;
    for (MortFeatureEntry& other : fChain.features) {
      if (other.type != feature.type) continue;
      other.disableFlags &= ~entry.enableFlags;
      entry.disableFlags &= ~other.enableFlags;
    }
    if (!std::ranges::binary_search(fExclusiveTypes, feature.type))
      STL::insert_sorted(fExclusiveTypes, feature.type);
    return entry;
  }

  void AddEntries(const PseudoFeature& feature, const MortFeatureEntry& flags) {
    fChain.features.push_back({feature.type, feature.selector, flags.enableFlags, flags.disableFlags});
    if (!(feature.flags & kExclusiveType))
      fChain.features.push_back({feature.type, uint16_t(feature.selector + 1), 0, ~flags.enableFlags});
  }

  MorxTableBuilder& fTable;
  std::map<Setting, size_t> fLookupsOfSetting;  // equal numbers for equal sets of lookups
  MorxChainBuilder fChain;
  uint32_t fNextFlag = 1;
  TInlineVector<uint16_t, 30> fExclusiveTypes;
};

}  // namespace

bool MorxTableBuilder::From(const TBaseFont& font, TableView gsub, OTFeaturesMap& map,
                            ConversionLimits& limits) {
  const OTL::LookupListTable list = OTL::GetLookupListTable(gsub);
  auto plan = list ? PlanLookups(list, map, limits) : std::nullopt;
  if (!plan) return false;

  ChainAssembler chains(*this, plan->lookups);
  LookupConverter converter(font, list, std::move(plan->arabic), chains.Chain(), limits);
  for (std::span<const LookupInfo> rest = plan->lookups; !rest.empty();) {
    const LookupInfo& info = rest.front();
    const size_t before = rest.size();
    const uint32_t flags = chains.TakeGroup(rest);
    // Each use was looked for among the entries.
    const size_t steps = (before - rest.size()) * (limits.kStepsPerRecord + chains.Chain().features.size());
    if (!limits.Spend(steps) || !converter.Convert(info, flags)) return false;
  }
  chains.CloseChain();
  return true;
}
