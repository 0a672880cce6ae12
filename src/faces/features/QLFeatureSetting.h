// A feature setting: a VXT type and selector, an OpenType tag and value, or both for the same feature.
// Callers write and read it as a dictionary with the keys of QLFont.h.
#pragma once

#include <optional>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

// Settings are equal when they ask for the same, whatever else the dictionaries hold.
struct QLFeatureSetting final : PLDictionary {
  // With a type the entries up to the first missing one, else the tag and its value. A missing value means
  // true. All of them answer null for what is no setting.
  static TPLRef<QLFeatureSetting> Make(const PLNumber* type, PLTypeRef selector,
                                       const PLString* tag = nullptr, PLTypeRef value = nullptr);
  static TPLRef<QLFeatureSetting> Make(const PLDictionary* dictionary);
  static TPLRef<QLFeatureSetting> MakeVXT(uint16_t type, uint16_t selector);
  static TPLRef<QLFeatureSetting> MakeOpenType(uint32_t tag, uint32_t value);

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;
  void destroy() const override { delete this; }
};

// --- What any dictionary says as a setting

std::optional<uint16_t> GetSettingValue(PLTypeRef number);
std::optional<uint16_t> FeatureTypeOf(const PLDictionary* setting);
std::optional<uint16_t> FeatureSelectorOf(const PLDictionary* setting);
const PLString* OpenTypeTagOf(const PLDictionary* setting);  // null when it has none
PLTypeRef OpenTypeValueOf(const PLDictionary* setting);

// Settings of all that can be read as such: settings, dictionaries, numbers for types, strings for tags, and
// arrays of a type and a selector or a tag and a value. Null when there are none.
TPLRef<PLArray> CreateFeatureSettingsByConverting(PLTypeRef array);
