/*
 * Cuts a list of feature settings down to those that change what the font does by itself, and
 * builds a list of settings for a ligature level. CopyNonDefault takes each setting, puts it in
 * the font's own terms, looks its selector up in the font's features and compares it with the
 * default. Meanwhile it fills two lists: the result, and the settings already decided. The second
 * one lets a later setting silence an earlier one even when the later one is a default and so is
 * not in the result.
 */
#include "faces/features/TFontFeatures.h"

#include <quillet/QLFont.h>

#include "core/Strings.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/features/TFontFeatureSettingList.h"

namespace {

// The dictionary in a list that has the number under the key.
const PLDictionary* FindByNumber(const PLArray* list, const PLString* key, uint16_t number) {
  // Lets GetFeatureType work on a font without features, and GetFeatureSelector on a type without
  // selectors: both then find nothing.
  if (!list) return nullptr;
  for (PLTypeRef element : *list) {
    const auto* dictionary = PLCast<PLDictionary>(element);
    if (dictionary && GetSettingValue(dictionary->value(key)) == number) return dictionary;
  }
  return nullptr;
}

// Whether the settings have one for the tag that the selector stands for.
bool ContainsTagOf(const TFontFeatureSettingList& settings, uint16_t type, uint16_t selector,
                   bool isExclusive) {
  // Selectors of a type that is not exclusive come in pairs, even for on and odd for off, and are
  // looked up by the even one: 3 is sought as 2. Those of an exclusive type stand for themselves.
  const FeatureMapEntry* entry = FindFeatureMapEntry(type, uint16_t(isExclusive ? selector : selector & ~1));
  return entry && settings.IndexOfOpenTypeSetting(StringFromFourCharCode(entry->tag)) != settings.kNone;
}

}  // namespace

const PLDictionary* TFontFeatures::GetFeatureType(uint16_t type) const {
  return FindByNumber(fFeatures, kQLFontFeatureTypeIdentifierKey, type);
}

TFontFeatures::Selector TFontFeatures::GetFeatureSelector(uint16_t type, uint16_t selector) const {
  const PLDictionary* feature = GetFeatureType(type);
  if (!feature) return {};
  const bool isExclusive = PLIsTrue(feature->value(kQLFontFeatureTypeExclusiveKey));
  return {FindByNumber(feature->value<PLArray>(kQLFontFeatureTypeSelectorsKey),
                       kQLFontFeatureSelectorIdentifierKey, uint16_t(isExclusive ? selector : selector & ~1)),
          isExclusive};
}

bool TFontFeatures::Selector::isDefault() const {
  // Needs a dictionary, so callers test the Selector first, as CopyNonDefault does.
  return PLIsTrue(dictionary->value(kQLFontFeatureSelectorDefaultKey));
}

bool TFontFeatures::Selector::isChangedBy(uint16_t selector) const {
  const bool turnsOff = selector & 1;
  // For a feature that is on by default, selector 3 changes something and 2 does not; for one that
  // is off it is the reverse. In an exclusive type, choosing anything but the default is a change.
  return isExclusive ? !isDefault() : isDefault() == turnsOff;
}

TPLRef<PLArray> TFontFeatures::CopyNonDefaultSettings(const TBaseFont& face, const PLArray* settings) {
  return settings ? TFontFeatures(face.CopyFeatures(false)).CopyNonDefault(face, settings) : nullptr;
}

TPLRef<PLArray> TFontFeatures::CopyNonDefault(const TBaseFont& face, const PLArray* settings) const {
  if (!settings || !fFeatures) return nullptr;
  const bool hasOTFeatureTable = face.HasOTFontFeatureTable();
  auto result = PLMake<PLMutableArray>();
  PLIndex tagsAtEnd = 0;  // settings without a type stay behind all others
  auto seen = PLMake<PLMutableArray>();

  // Runs backwards because the last of contradicting settings counts. The typed settings in the
  // result therefore stand in reverse order, and so do the tags behind them.
  for (PLIndex i = settings->count(); i-- > 0;) {
    const auto* given = settings->at<PLDictionary>(i);
    if (!given) continue;
    const PLString* givenTag = OpenTypeTagOf(given);
    TPLRef<QLFeatureSetting> equivalent;
    const auto normalized = SettingsByNormalizing(face, given, &equivalent);
    for (PLIndex n = 0; normalized && n < normalized->count(); ++n) {
      const auto* setting = normalized->at<PLDictionary>(n);
      const TFontFeatureSettingList seenList(seen);
      const bool isTagSeen = givenTag && seenList.IndexOfOpenTypeSetting(givenTag) != seenList.kNone;

      if (const auto type = FeatureTypeOf(setting)) {
        // An alias puts its settings into both lists itself, so nothing is left to do for it here.
        if (HandleAlias(setting, hasOTFeatureTable, *result, *seen)) continue;
        const uint16_t value = FeatureSelectorOf(setting).value_or(0);
        const Selector selector = GetFeatureSelector(*type, value);
        if (!selector) continue;
        // A tagged setting yields to the same tag or to an untagged setting of its selector. One
        // without a tag also yields to a setting that has only the tag its selector stands for.
        const bool isSeen =
            givenTag ? isTagSeen || seenList.ContainsUntaggedSetting(*type, value, selector.isExclusive)
                     : seenList.ContainsVXTSetting(*type, value, selector.isExclusive) ||
                           ContainsTagOf(seenList, *type, value, selector.isExclusive);
        if (isSeen) continue;
        // Another setting of an exclusive type would turn off what is on by itself, but not what has its tag.
        const bool isKept = givenTag && selector.isExclusive && settings->count() > 1 &&
                            PLIntegerOf(OpenTypeValueOf(given)).value_or(0) != 0;
        // Goes in just before the tags: with three entries of which one is a tag without a type,
        // the index is 2.
        if (isKept || selector.isChangedBy(value)) result->insert(result->count() - tagsAtEnd, setting);
        // Recorded even when it changes nothing. Given on and then off for a feature that is off
        // by default, the off is only noted here, the on is then skipped, and the result is null.
        seen->append(equivalent ? equivalent.get() : givenTag ? given : setting);
      } else if (!isTagSeen) {
        const auto value = PLIntegerOf(OpenTypeValueOf(setting));
        if (!value) continue;
        if (*value != 0) {
          result->append(setting);
          ++tagsAtEnd;
        }
        // A value of 0 is recorded but not kept, so it cancels an earlier value of the same tag.
        seen->append(setting);
      }
    }
  }
  return result->count() ? result : nullptr;
}

TPLRef<PLArray> CreateFeatureSettingsForLigatureSetting(const TBaseFont& face, LigatureSetting ligatures) {
  const auto features = face.CopyFeatures(false);
  // The dictionary is only borrowed, and the local features keep it alive after the temporary
  // object is gone.
  const PLDictionary* type = TFontFeatures(features).GetFeatureType(kLigatureType);
  const auto* selectors = type ? type->value<PLArray>(kQLFontFeatureTypeSelectorsKey) : nullptr;
  auto settings = PLMake<PLMutableArray>();
  for (PLIndex i = 0; selectors && i < selectors->count(); ++i) {
    const auto* dictionary = selectors->at<PLDictionary>(i);
    const auto selector = dictionary ? FeatureSelectorOf(dictionary) : std::nullopt;
    if (!selector || (*selector != 0 && ligatures == LigatureSetting::Default)) continue;
    // A listed selector 2 becomes 3, its off counterpart, for Required and stays 2 for All.
    // Selector 0 is passed on unchanged at each level and is the only one that Default takes.
    const bool turnOff = *selector != 0 && ligatures == LigatureSetting::Required;
    settings->append(QLFeatureSetting::MakeVXT(kLigatureType, uint16_t(*selector + turnOff)).get());
  }
  return settings->count() ? settings : nullptr;
}
