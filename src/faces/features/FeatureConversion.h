// Converts feature settings between OpenType tags and VXT types and selectors.
#pragma once

#include <span>

#include "faces/TBaseFont.h"
#include "faces/features/QLFeatureSetting.h"

struct TagInFont {
  bool isInFont = false;  // only told with a face
  bool isOnByDefault = false;
};
// The setting has a type and selector too when there are such. Null for what is no tag.
TPLRef<QLFeatureSetting> CopyFeatureSettingForTag(const PLString* tag, uint32_t value,
                                                  const TBaseFont* face = nullptr,
                                                  TagInFont* found = nullptr);
// A tag with its value: one that the font has, where several mean the same. Null for selectors that text has
// by itself, and for those without a tag.
TPLRef<QLFeatureSetting> CopyOTFeatureSettingForTypeAndSelector(uint16_t type, uint16_t selector,
                                                                std::span<const uint32_t> tagsOfFont = {});
// Whether the setting means nothing in another font.
bool IsFontSpecificFeatureSetting(const PLDictionary* setting);
