// The families of system fonts: which design each serves, and which fonts belong to it.
#include <quillet/QLSystemFont.h>

#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"

namespace {

struct SpliceFamily {
  SystemFamily family;
  PLString name;
  const PLStringRef* design = nullptr;
  SystemFamily narrow = SystemFamily::None;  // whose fonts are members too
};

constinit const SpliceFamily kSpliceFamilies[] = {
    {SystemFamily::Default, PLString(u".KestrelSystemUIFont"), &kQLFontUIFontDesignDefault,
     SystemFamily::Condensed},
    {SystemFamily::Compact, PLString(u".KestrelSystemUIFontCompact"), &kQLFontUIFontDesignCompact},
    {SystemFamily::Core, PLString(u".KestrelSystemUIFontCore"), &kQLFontUIFontDesignCore,
     SystemFamily::CoreCondensed},
    {SystemFamily::Rounded, PLString(u".KestrelSystemUIFontRounded"), &kQLFontUIFontDesignRounded},
    {SystemFamily::CompactRounded, PLString(u".KestrelSystemUIFontCompactRounded"),
     &kQLFontUIFontDesignCompactRounded},
    {SystemFamily::Condensed, PLString(u".KestrelSystemUIFontCondensed")},
    {SystemFamily::CoreCondensed, PLString(u".KestrelSystemUIFontCoreCondensed")},
    {SystemFamily::Serif, PLString(u".KestrelSystemUIFontSerif"), &kQLFontUIFontDesignSerif},
    {SystemFamily::Monospaced, PLString(u".KestrelSystemUIFontMonospaced"), &kQLFontUIFontDesignMonospaced},
    {SystemFamily::Soft, PLString(u".KestrelSystemUIFontSoft"), &kQLFontUIFontDesignSoft},
    {SystemFamily::CompactSoft, PLString(u".KestrelSystemUIFontCompactSoft"),
     &kQLFontUIFontDesignCompactSoft},
    {SystemFamily::SimplifiedChinese, PLString(u".KestrelSimplifiedChineseFont")},
    {SystemFamily::TraditionalChinese, PLString(u".KestrelTraditionalChineseFont")},
    {SystemFamily::HongKongChinese, PLString(u".KestrelHongKongChineseFont")},
    {SystemFamily::MacaoChinese, PLString(u".KestrelMacaoChineseFont")},
    {SystemFamily::Japanese, PLString(u".KestrelJapaneseFont")},
    {SystemFamily::Korean, PLString(u".KestrelKoreanFont")},
    {SystemFamily::Arabic, PLString(u".KestrelArabicFont")},
    {SystemFamily::Thai, PLString(u".KestrelThaiFont")},
    {SystemFamily::Urdu, PLString(u".KestrelUrduFont")},
    {SystemFamily::Indic, PLString(u".KestrelIndicFont")},
    {SystemFamily::Symbols, PLString(u".Kestrel Symbols Fallback")},
    {SystemFamily::SerifFallback, PLString(u".Times Fallback")},
    {SystemFamily::SystemFallback, PLString(u".KestrelSystemFallback")},
};

template <class Test>
const SpliceFamily* FindSpliceFamily(const Test& test) {
  const auto* found = std::ranges::find_if(kSpliceFamilies, test);
  return found != std::end(kSpliceFamilies) ? found : nullptr;
}

// Two designs don't come in all weights.
TWeight NearestWeightIn(SystemFamily family, TWeight weight) {
  if (family == SystemFamily::Serif) return std::max(weight, TWeight::Regular);
  if (family == SystemFamily::Monospaced) return std::clamp(weight, TWeight::Light, TWeight::Heavy);
  return weight;
}

}  // namespace

const PLString* FamilyName(SystemFamily family) {
  const auto* found = FindSpliceFamily([&](const SpliceFamily& row) { return row.family == family; });
  return &(found ? found : kSpliceFamilies)->name;
}

SystemFamily FamilyOfUIDesign(const PLString* design) {
  const auto* found =
      FindSpliceFamily([&](const SpliceFamily& row) { return row.design && PLEqual(*row.design, design); });
  return found ? found->family : SystemFamily::None;
}

const PLString* UIDesignOfFamily(SystemFamily family) {
  const auto* found = FindSpliceFamily([&](const SpliceFamily& row) { return row.family == family; });
  return found && found->design ? *found->design : nullptr;
}

const PLString* GetUIFontFamilyNameForDesign(const PLString* design) {
  return FamilyName(FamilyOfUIDesign(design));
}

TPLRef<PLArray> FontNamesForFamily(const PLString* name) {
  if (!name || !name->view().starts_with(u'.')) return nullptr;
  const auto* family = FindSpliceFamily([&](const SpliceFamily& row) { return PLEqual(&row.name, name); });
  if (!family) return nullptr;
  auto names = PLMake<PLMutableArray>();
  for (const SystemFont& font : AllSystemFonts()) {
    if (font.family == SystemFamily::None || font.isAlwaysLight()) continue;
    if (font.family == family->family || font.family == family->narrow) names->append(&font.name);
  }
  return names;
}

const PLString* GetNameForSystemFontOfWeight(const PLString* design, double weight, bool roundUp, bool italic,
                                             const PLString** other) {
  const SystemFamily family = FamilyOfUIDesign(design);
  if (family == SystemFamily::None) return nullptr;
  const auto nameAt = [&](TWeight standard) {
    const TWeight nearest = NearestWeightIn(family, standard);
    const SystemFont* font = italic ? SystemFontIn(family, {nearest, TSlant::Italic}) : nullptr;
    return NameOf(font ? font : SystemFontIn(family, {nearest}));
  };
  const auto [lower, upper] = StandardWeightsAround(weight);
  const PLString* name = nameAt(roundUp ? upper : lower);
  if (other && lower != upper) {
    if (const PLString* beyond = nameAt(roundUp ? lower : upper); beyond != name) *other = beyond;
  }
  return name;
}

PLStringRef QLFontDescriptorCopyNameForSystemFontOfWeight(double weight) {
  return PLShare(GetNameForSystemFontOfWeight(kQLFontUIFontDesignDefault, weight, false, false)).detach();
}
