#include "vxt/TVXTMorphChain.h"

#include "core/locale/LanguageSystems.h"
#include "core/locale/Languages.h"
#include "faces/ParsedTables.h"
#include "faces/TBaseFont.h"
#include "faces/features/QLFeatureSetting.h"

namespace {

enum MorphFeatureType : uint16_t {
  kAllFeatures = 0,
  kLigaturesFeature = 1,
  kDecompositionFeature = 27,
  kLanguageTagFeature = 39
};
enum DecompositionSelector : uint16_t {
  kCanonicalCompositionOn = 0,
  kCanonicalCompositionOff = 1,
  kTranscodingCompositionOn = 4,
  kTranscodingCompositionOff = 5,
};

// The value of the language itself, else of the longest tag that stands for it in the same script.
PLTypeRef IndexOfClosestTag(const PLDictionary& tags, const PLString* language) {
  if (const PLTypeRef exact = tags.value(language)) return exact;
  const int32_t script = ScriptAndLangSysFromCanonicalLanguage(language).script;
  PLTypeRef closest = nullptr;
  size_t longest = 0;
  for (const PLDictionary::Entry& entry : tags.entries()) {
    const auto* const tag = PLCast<PLString>(entry.key);
    if (tag->view().size() > longest && CanonicalLocaleIdentifiersMatch(tag, language) &&
        ScriptAndLangSysFromCanonicalLanguage(tag).script == script) {
      longest = tag->view().size();
      closest = entry.value;
    }
  }
  return closest;
}

// OpenType features that VXT has no type for, such as 'mark', have type 0. Turning one of them off must not
// select the entry that turns everything off.
bool HasSettingWithoutTag(const TFontFeatureSettingList& settings, uint16_t type, uint16_t selector) {
  return std::ranges::any_of(settings.IndexesOfVXTSetting(type, selector), [&](size_t index) {
    return !OpenTypeTagOf(settings.GetSettings()->at<PLDictionary>(PLIndex(index)));
  });
}

}  // namespace

// The fonts of the user interface speak the user's language where the text names none.
std::optional<uint16_t> TVXTMorphChain::SelectorOfLanguage(const PLString* language) const {
  TPLRef<PLString> preferred;
  if (bool forShaping = false; !language && fFont.IsSystemUIFontAndForShaping(&forShaping) && forShaping) {
    preferred = CopyPreferredLanguage();
    language = preferred;
  }
  const auto tags = language ? CopyLanguageTags(*fFont.GetBaseFont()) : nullptr;
  const auto index = tags ? PLIntegerOf(IndexOfClosestTag(*tags, language)) : std::nullopt;
  return index ? std::optional(uint16_t(*index + 1)) : std::nullopt;
}

// Text without combining marks has nothing to compose, whatever the settings say. Unset: they decide.
std::optional<bool> TVXTMorphChain::IsDecompositionApplied(uint16_t setting) const {
  if (fHasCombiningMarks || fFont.GetBaseFont()->GetShapingType() == ShapingType::ConvertedMorph)
    return std::nullopt;
  if (setting == kCanonicalCompositionOff || setting == kTranscodingCompositionOn) return true;
  if (setting == kCanonicalCompositionOn || setting == kTranscodingCompositionOff) return false;
  return std::nullopt;
}

uint32_t TVXTMorphChain::ResolveFlags(uint32_t defaultFlags, const TFontFeatureSettingList& settings,
                                      PLTypeRef language) const {
  if (!language && fHasCombiningMarks && !settings.GetSettings()) return defaultFlags;
  const bool isForAllLanguages = language == kPLNull;
  const auto selector = isForAllLanguages ? std::nullopt : SelectorOfLanguage(PLCast<PLString>(language));
  uint32_t flags = defaultFlags;
  for (const MorxChain::Feature& feature : fChain.features) {
    const uint16_t type = feature.type, setting = feature.setting;
    if (type == kLanguageTagFeature && isForAllLanguages) {
      flags |= feature.enableFlags;
      continue;
    }
    std::optional<bool> isApplied;
    if (type == kAllFeatures) isApplied = HasSettingWithoutTag(settings, type, setting);
    if (type == kDecompositionFeature) isApplied = IsDecompositionApplied(setting);
    if (type == kLanguageTagFeature && setting == selector) isApplied = true;
    if (isApplied ? *isApplied : settings.IndexOfVXTSetting(type, setting) != settings.kNone)
      flags = feature.AppliedTo(flags);
  }
  return flags;
}

// Even selectors turn a kind of ligatures on, and 0 the required ones.
uint32_t TVXTMorphChain::FlagsForOptionalLigatures() const {
  uint32_t flags = 0;
  for (const MorxChain::Feature& feature : fChain.features) {
    if (feature.type == kLigaturesFeature && feature.setting != 0 && feature.setting % 2 == 0)
      flags = feature.AppliedTo(flags);
  }
  return flags;
}
