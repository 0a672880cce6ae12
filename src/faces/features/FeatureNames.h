// The localized names of font features and their selectors.
#pragma once

#include "platform/plinth/PLString.h"

// Negative numbers stand for the names of types and selectors.
constexpr int FeatureTypeNameCode(uint16_t type) { return -200 * (type + 1); }
constexpr int FeatureNameCode(uint16_t type, int selector) {
  return FeatureTypeNameCode(type) - selector - 1;
}

// In the user's language; null for other numbers.
// The index tells its place among the names.
TPLRef<PLString> CopyStaticOTFeatureName(int code, uint32_t* entryIndex);
// Of the features that have a tag and no type; null for others.
TPLRef<PLString> CopyLocalizedOTFeatureName(const PLString* tag);

// A text of the library's own, such as "Off", and one with "%d" for a number.
TPLRef<PLString> CopyLocalizedFeatureText(std::u16string_view text);
TPLRef<PLString> CopyLocalizedFeatureText(std::u16string_view format, int64_t number);
