// The features that a font offers: a dictionary for each type, with its selectors.
#pragma once

#include <quillet/QLStringAttributes.h>

#include "faces/TBaseFont.h"
#include "faces/features/QLFeatureSetting.h"

class TFontFeatures {
 public:
  explicit TFontFeatures(TPLRef<PLArray> features) : fFeatures(std::move(features)) {}
  // What the tables of a face say. With custom features also those that have a tag and no type
  // (FontFeatureList.cpp).
  TFontFeatures(const TBaseFont& face, bool withCustomFeatures);

  const PLArray* GetFeatures() const { return fFeatures; }  // may be null
  const PLDictionary* GetFeatureType(uint16_t type) const;  // null when the font does not offer it
  // The selector that turns a feature on also stands for the one that turns it off.
  struct Selector {
    const PLDictionary* dictionary = nullptr;
    bool isExclusive = false;
    explicit operator bool() const { return dictionary; }
    bool isDefault() const;
    bool isChangedBy(uint16_t selector) const;  // from what holds without a setting
  };
  Selector GetFeatureSelector(uint16_t type, uint16_t selector) const;

  // --- The settings that change something, the last of contradicting ones. Null when there are none.
  static TPLRef<PLArray> CopyNonDefaultSettings(const TBaseFont& face, const PLArray* settings);
  TPLRef<PLArray> CopyNonDefault(const TBaseFont& face, const PLArray* settings) const;

  // --- Settings as this font understands them (SettingNormalization.cpp)
  // Null when it can't. A setting that goes back to the default by its tag has an equivalent with a value.
  TPLRef<PLArray> SettingsByNormalizing(const TBaseFont& face, const PLDictionary* setting,
                                        TPLRef<QLFeatureSetting>* openTypeEquivalent) const;
  // For selectors that have newer ones in their place. Adds the setting and those for it, unless they are
  // there.
  bool HandleAlias(const PLDictionary* setting, bool hasOTFeatureTable, PLMutableArray& nonDefaultSettings,
                   PLMutableArray& allSettings) const;

 private:
  TPLRef<PLArray> fFeatures;
};

// Which ligatures text has by its attributes.
enum class LigatureSetting {
  Required = kQLLigaturesRequired,
  Default = kQLLigaturesDefault,
  All = kQLLigaturesAll
};
TPLRef<PLArray> CreateFeatureSettingsForLigatureSetting(const TBaseFont& face, LigatureSetting ligatures);
