// Normalizes feature settings against a font's own list of types and selectors.
#include <quillet/QLFont.h>

#include <algorithm>

#include "faces/features/FeatureConversion.h"
#include "faces/features/TFontFeatureSettingList.h"
#include "faces/features/TFontFeatures.h"

namespace {

// The defaulted comparison is what lets the alias table be searched for a type and selector
// together.
struct VXTFeature {
  uint16_t type;
  uint16_t selector;
  friend bool operator==(const VXTFeature&, const VXTFeature&) = default;
};

// Old selectors, and selectors for two features at once. A third type of 0 means that there is none.
struct Alias {
  VXTFeature given, alias, third;
};
// For example, type 1 with selector 20 stands for selector 22 of type 1 and selector 0 of type 40.
// Rows that end in empty braces get a third type of 0 and so have just one replacement.
constexpr Alias kAliases[] = {
    {{1, 20}, {1, 22}, {40, 0}}, {{1, 21}, {1, 23}, {40, 1}}, {{32, 1}, {32, 2}, {}}, {{32, 0}, {32, 3}, {}},
    {{28, 1}, {28, 2}, {}},      {{28, 0}, {28, 3}, {}},      {{3, 6}, {37, 2}, {}},  {{3, 7}, {37, 0}, {}},
    {{3, 8}, {38, 1}, {}},       {{3, 9}, {38, 0}, {}},       {{3, 10}, {38, 2}, {}}, {{3, 11}, {38, 0}, {}},
    {{3, 12}, {37, 1}, {}},      {{3, 13}, {37, 0}, {}},
};

}  // namespace

// True means that the setting needs no more handling, also when nothing was added because the list
// had it already. False leaves it to the caller, with both arrays unchanged.
bool TFontFeatures::HandleAlias(const PLDictionary* setting, bool hasOTFeatureTable,
                                PLMutableArray& nonDefaultSettings, PLMutableArray& allSettings) const {
  const auto type = FeatureTypeOf(setting), selector = FeatureSelectorOf(setting);
  if (!type || !selector) return false;
  const auto row = std::ranges::find(kAliases, VXTFeature{*type, *selector}, &Alias::given);
  if (row == std::end(kAliases)) return false;
  const bool hasThird = row->third.type != 0;
  // Rows with two replacements apply only to fonts with an OpenType feature table. For other fonts
  // the setting is treated as an ordinary one.
  if (hasThird && !hasOTFeatureTable) return false;

  Selector offered = GetFeatureSelector(*type, *selector);
  // A font may offer just the replacement, so that is tried when it doesn't have the given
  // selector.
  if (!offered) offered = GetFeatureSelector(row->alias.type, row->alias.selector);
  if (!offered) return false;
  // For an exclusive type an untagged setting of that type is enough to count as present;
  // otherwise either selector of the same pair is, so 21 blocks 20.
  if (TFontFeatureSettingList(PLShare(&allSettings))
          .ContainsVXTSetting(*type, *selector, offered.isExclusive))
    return true;

  const auto given = QLFeatureSetting::Make(setting);
  const auto alias = QLFeatureSetting::MakeVXT(row->alias.type, row->alias.selector);
  if (offered.isChangedBy(row->alias.selector)) {
    nonDefaultSettings.append(given.get());
    nonDefaultSettings.append(alias.get());
  }
  // The given setting goes in before its replacements, and SettingsByNormalizing depends on that
  // order.
  allSettings.append(given.get());
  allSettings.append(alias.get());
  if (hasThird) {
    const auto third = QLFeatureSetting::MakeVXT(row->third.type, row->third.selector);
    if (offered.isChangedBy(row->third.selector)) nonDefaultSettings.append(third.get());
    allSettings.append(third.get());
  }
  return true;
}

namespace {

// Type and, when the font has one, the selector that is in force without a setting.
TPLRef<QLFeatureSetting> DefaultSettingOfType(const TFontFeatures& features, const PLDictionary* setting) {
  const auto type = FeatureTypeOf(setting);
  const PLDictionary* feature = type ? features.GetFeatureType(*type) : nullptr;
  const auto* selectors = feature ? feature->value<PLArray>(kQLFontFeatureTypeSelectorsKey) : nullptr;
  PLTypeRef found = nullptr;
  // Stops at the first selector that is marked as default. If the type is not in the font or has
  // no such selector, the result holds the type alone.
  for (PLIndex i = 0; selectors && i < selectors->count() && !found; ++i) {
    const auto* selector = selectors->at<PLDictionary>(i);
    if (selector && PLIsTrue(selector->value(kQLFontFeatureSelectorDefaultKey)))
      found = selector->value(kQLFontFeatureSelectorIdentifierKey);
  }
  return QLFeatureSetting::Make(setting->value<PLNumber>(kQLFontFeatureTypeIdentifierKey), found);
}

}  // namespace

TPLRef<PLArray> TFontFeatures::SettingsByNormalizing(const TBaseFont& face, const PLDictionary* setting,
                                                     TPLRef<QLFeatureSetting>* openTypeEquivalent) const {
  TPLRef<QLFeatureSetting> copy = QLFeatureSetting::Make(setting);
  if (!copy) return nullptr;
  // Held on its own because the copy is replaced below, while the tag is still needed for the
  // OpenType equivalent.
  const TPLRef<PLString> tag(OpenTypeTagOf(copy));
  TagInFont inFont;
  // Has to be read before the copy is replaced, as the new one comes from the tag and no longer
  // tells what was asked.
  bool isReset = copy->value(kQLFontFeatureSelectorIdentifierKey) == kPLNull;
  if (tag) {
    PLTypeRef value = OpenTypeValueOf(copy);
    isReset = isReset || value == kPLNull;
    copy = CopyFeatureSettingForTag(tag, uint32_t(PLIntegerOf(value).value_or(0)), &face, &inFont);
    if (!copy) return nullptr;
  }
  if (isReset) {
    // Written only for the reset of a setting with a tag: value 1 if the font has the feature on
    // by default, else 0. Otherwise the caller's variable keeps what it had.
    if (tag && openTypeEquivalent)
      *openTypeEquivalent =
          QLFeatureSetting::Make(nullptr, nullptr, tag, PLNumber::Make(int32_t(inFont.isOnByDefault)));
    // A tag without a type is off by itself, as the copy already says.
    if (FeatureTypeOf(copy)) copy = DefaultSettingOfType(*this, copy);
    if (!copy) return nullptr;
  }
  // What was found in the font by its tag is returned as it is, without looking at aliases or at
  // the selectors on offer.
  if (inFont.isInFont) return PLArray::Make({copy.get()});

  auto unused = PLMake<PLMutableArray>(), all = PLMake<PLMutableArray>();
  if (HandleAlias(copy, face.HasOTFontFeatureTable(), *unused, *all)) {
    // The array was empty before the call, so the given setting is first in it. Removing it leaves
    // the replacements: type 3 with selector 6 comes out as type 37 with selector 2.
    all->remove(0);
    return all;
  }
  const auto type = FeatureTypeOf(copy), selector = FeatureSelectorOf(copy);
  // A reset that found no default has no selector and therefore ends in null here.
  const bool isOffered = type && selector && GetFeatureSelector(*type, *selector);
  return isOffered ? PLArray::Make({copy.get()}) : nullptr;
}
