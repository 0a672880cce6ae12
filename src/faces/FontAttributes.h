// The keys of font descriptors and the numbers by which faces are asked for them.
#pragma once

#include <quillet/QLFontDescriptor.h>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

// Attributes that only the library uses.
extern const PLStringRef kQLFontFrameworkMatrixAttribute;
extern const PLStringRef kQLFontStringEncodingAttribute;
extern const PLStringRef kQLFontOriginalFeatureSettingsAttribute;
extern const PLStringRef kQLFontVerticalShapingGlyphsAttribute;
extern const PLStringRef kQLFontShapingGlyphsFFSAttribute;
extern const PLStringRef kQLFontVerticalShapingGlyphsFFSAttribute;
extern const PLStringRef kQLFontMorxConversionResultAttribute;
extern const PLStringRef kQLFontPostScriptNameAliasesAttribute;
extern const PLStringRef kQLFontWeightAxisValueAttribute;
extern const PLStringRef kQLFontDisableColorBitmapSizeModificationAttribute;

// The names that a face has found out: dictionaries by name key. The localized ones hold two more under the
// keys below: the user's first language when the name was looked for, and the language that it is in.
extern const PLStringRef kQLFontNamesAttribute;
extern const PLStringRef kQLFontLocalizedNamesAttribute;
extern const PLStringRef kQLFontLocalizedLanguageMapAttribute;
extern const PLStringRef kQLFontLocalizedActualLanguageMapAttribute;

enum FontAttributeID : unsigned long {
  kIDName = 1,
  kIDDisplayName = 2,
  kIDFamilyName = 3,
  kIDStyleName = 4,
  kIDTraits = 5,
  kIDVariationAxes = 6,
  kIDVariation = 7,
  kIDSize = 8,
  kIDOpticalSize = 9,
  kIDTrack = 10,
  kIDUnscaledTracking = 11,
  kIDMatrix = 12,
  kIDFrameworkMatrix = 13,
  kIDCascadeList = 14,
  kIDCharacterSet = 15,
  kIDLanguages = 16,
  kIDBaselineAdjust = 17,
  kIDHaldenwareEncodings = 18,
  kIDFeatures = 19,
  kIDFeatureSettings = 20,
  kIDFixedAdvance = 21,
  kIDOrientation = 22,
  kIDDesignLanguages = 23,
  kIDComponentList = 24,
  kIDURL = 25,
  kIDFormat = 26,
  kIDStringEncoding = 27,
  kIDIgnoreScriptAnalysis = 28,
  kIDRegistrationScope = 29,
  kIDPriority = 30,
  kIDSearchDomain = 31,
  kIDEnabled = 32,
  kIDReferenceURL = 33,
  kIDPostScriptName = 34,
  kIDDownloadable = 35,
  kIDDownloaded = 36,
  kIDOriginalFeatureSettings = 37,
  kIDShapingGlyphs = 38,
  kIDVerticalShapingGlyphs = 39,
  kIDShapingGlyphsFFS = 40,
  kIDVerticalShapingGlyphsFFS = 41,
  kIDLangSysList = 42,
  kIDTextStyle = 43,
  kIDCacheGlyphImages = 44,
  kIDOpticalPointSizes = 45,
  kIDCSSWeight = 46,
  kIDCSSWidth = 47,
  kIDSizeCategory = 48,
  kIDPalette = 49,
  kIDPaletteColors = 50,
  kIDMorxConversionResult = 51,
  kIDLanguage = 52,
  kIDPostScriptNameAliases = 53,
  kIDUserInstalled = 54,
  kIDFallbackOption = 55,
  kIDTextStylePlatform = 56,
  kIDTextStyleTraits = 57,
  kIDLanguageAwareLineHeightRatio = 58,
  kIDLineSpacingOverride = 59,
  kIDLegibilityWeight = 60,
  kIDIgnoreLegibilityWeight = 61,
  kIDCodableVariation = 62,
  kIDDownloadableStub = 63,
  kIDWeightAxisValue = 64,
  kIDEmojiMLUpscalingTimeout = 65,
  kIDDisableColorBitmapSizeModification = 66,
  kIDAllowCellularDownload = 67,
};

unsigned long GetFontAttributeID(const PLString* key);  // 0 for any other key
