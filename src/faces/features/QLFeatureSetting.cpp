/*
 * Builds feature settings from loose values, from dictionaries or from mixed arrays, and reads
 * their four keys back. What comes in is checked while a setting is made, and input that can't be
 * one gives null instead of a partial setting. Conversion of an array sorts out the form of its
 * elements and hands them to the two Make functions, which do the checking. The readers work on
 * plain dictionaries too, so callers need not convert first.
 */
#include "faces/features/QLFeatureSetting.h"

#include <quillet/QLFont.h>

#include <array>

#include "core/Strings.h"

PL_STRING_CONSTANT(kQLFontFeatureTypeIdentifierKey, "QLFeatureTypeIdentifier");
PL_STRING_CONSTANT(kQLFontFeatureSelectorIdentifierKey, "QLFeatureSelectorIdentifier");
PL_STRING_CONSTANT(kQLFontOpenTypeFeatureTag, "QLFeatureOpenTypeTag");
PL_STRING_CONSTANT(kQLFontOpenTypeFeatureValue, "QLFeatureOpenTypeValue");

namespace {

// Null when it can't be the value of a feature.
PLTypeRef ValidatedValue(PLTypeRef value) {
  if (!value) return kPLBooleanTrue;
  // kPLNull is let through as well as integers, because normalization takes it as a request to go
  // back to the default.
  return value == kPLNull || PLIntegerOf(value) ? value : nullptr;
}

}  // namespace

// --- Reading

std::optional<uint16_t> GetSettingValue(PLTypeRef number) {
  const auto value = PLIntegerOf(number);
  // The cast keeps the low 16 bits, so 65537 reads as 1.
  return value ? std::optional(uint16_t(*value)) : std::nullopt;
}

std::optional<uint16_t> FeatureTypeOf(const PLDictionary* setting) {
  return GetSettingValue(setting->value(kQLFontFeatureTypeIdentifierKey));
}

std::optional<uint16_t> FeatureSelectorOf(const PLDictionary* setting) {
  return GetSettingValue(setting->value(kQLFontFeatureSelectorIdentifierKey));
}

const PLString* OpenTypeTagOf(const PLDictionary* setting) {
  return setting->value<PLString>(kQLFontOpenTypeFeatureTag);
}

PLTypeRef OpenTypeValueOf(const PLDictionary* setting) { return setting->value(kQLFontOpenTypeFeatureValue); }

// --- Making

TPLRef<QLFeatureSetting> QLFeatureSetting::Make(const PLNumber* type, PLTypeRef selector, const PLString* tag,
                                                PLTypeRef value) {
  value = ValidatedValue(value);
  if (!value || !(type || tag)) return nullptr;
  auto setting = PLMake<QLFeatureSetting>();
  const std::array<Pair, 4> entries = {{{kQLFontFeatureTypeIdentifierKey, type},
                                        {kQLFontFeatureSelectorIdentifierKey, selector},
                                        {kQLFontOpenTypeFeatureTag, tag},
                                        {kQLFontOpenTypeFeatureValue, value}}};
  // Entries 0 and 1 are the type and selector, 2 and 3 the tag and value. Without a type the loop
  // starts at 2. With a type but no selector it stops at 1, so a tag given along with them is not
  // stored.
  for (size_t i = type ? 0 : 2; i < entries.size() && entries[i].second; ++i)
    setting->fTable.set(entries[i].first, entries[i].second);
  return setting;
}

TPLRef<QLFeatureSetting> QLFeatureSetting::MakeVXT(uint16_t type, uint16_t selector) {
  return Make(PLNumber::Make(int32_t(type)), PLNumber::Make(int32_t(selector)));
}

TPLRef<QLFeatureSetting> QLFeatureSetting::MakeOpenType(uint32_t tag, uint32_t value) {
  return Make(nullptr, nullptr, StringFromFourCharCode(tag), PLNumber::Make(value));
}

TPLRef<QLFeatureSetting> QLFeatureSetting::Make(const PLDictionary* dictionary) {
  // A finished setting is shared, not copied. The cast yields null for a null dictionary, so the
  // null test can wait until after it.
  if (const auto* made = dynamic_cast<const QLFeatureSetting*>(dictionary)) return PLShare(made);
  if (!dictionary) return nullptr;

  PLTypeRef value = OpenTypeValueOf(dictionary);
  // A type of 0 or one that is no integer counts as missing, and then the tag has to be there.
  if (FeatureTypeOf(dictionary).value_or(0) != 0) {
    // A selector of kPLNull is no integer but asks for the default of the type, so it is accepted
    // before the selector is read as a number.
    const bool isReset = dictionary->value(kQLFontFeatureSelectorIdentifierKey) == kPLNull;
    if (!isReset && !FeatureSelectorOf(dictionary)) return nullptr;
  } else {
    value = ValidatedValue(value);
    if (!value || !OpenTypeTagOf(dictionary)) return nullptr;
  }
  auto setting = PLMake<QLFeatureSetting>();
  // Entries with other keys are copied too. The value is set afterwards so that a missing one,
  // which was replaced by true above, ends up in the copy.
  for (const Entry& entry : dictionary->entries()) setting->fTable.set(entry.key.get(), entry.value.get());
  if (value) setting->fTable.set(kQLFontOpenTypeFeatureValue, value);
  return setting;
}

bool QLFeatureSetting::equal(const PLObject& other) const {
  const auto* setting = dynamic_cast<const QLFeatureSetting*>(&other);
  if (!setting) return PLDictionary::equal(other);
  const auto haveSame = [&](const PLString* key) { return PLEqual(value(key), setting->value(key)); };
  // One matching pair is enough: type with selector, or tag with value. The contains tests keep a
  // pair that both settings lack from counting as a match.
  return (contains(kQLFontFeatureTypeIdentifierKey) && haveSame(kQLFontFeatureTypeIdentifierKey) &&
          haveSame(kQLFontFeatureSelectorIdentifierKey)) ||
         (contains(kQLFontOpenTypeFeatureTag) && haveSame(kQLFontOpenTypeFeatureTag) &&
          haveSame(kQLFontOpenTypeFeatureValue));
}

uint64_t QLFeatureSetting::hash() const {
  if (contains(kQLFontFeatureTypeIdentifierKey))
    return uint32_t(FeatureTypeOf(this).value_or(0)) << 16 | FeatureSelectorOf(this).value_or(0);
  return PLHash(OpenTypeTagOf(this)) + uint32_t(PLIntegerOf(OpenTypeValueOf(this)).value_or(0));
}

namespace {

TPLRef<QLFeatureSetting> SettingOf(PLTypeRef element) {
  if (const auto* dictionary = PLCast<PLDictionary>(element)) return QLFeatureSetting::Make(dictionary);
  PLTypeRef key = element, companion = nullptr;
  if (const auto* pair = PLCast<PLArray>(element)) {
    // Arrays shorter than two leave the companion null, and elements after the second are ignored.
    // The array (35, 2) becomes type 35 with selector 2, and ('smcp', 0) becomes that tag with
    // value 0.
    key = pair->count() > 0 ? pair->at(0) : nullptr;
    companion = pair->count() > 1 ? pair->at(1) : nullptr;
  }
  if (const auto* type = PLCast<PLNumber>(key)) return QLFeatureSetting::Make(type, companion);
  return QLFeatureSetting::Make(nullptr, nullptr, PLCast<PLString>(key), companion);
}

}  // namespace

TPLRef<PLArray> CreateFeatureSettingsByConverting(PLTypeRef array) {
  const auto* elements = PLCast<PLArray>(array);
  if (!elements) return nullptr;
  auto settings = PLMake<PLMutableArray>();
  for (PLTypeRef element : *elements) {
    // Elements that are no setting are dropped, so positions in the result can differ from those
    // in the input.
    if (const auto setting = SettingOf(element)) settings->append(setting.get());
  }
  return settings->count() ? settings : nullptr;
}
