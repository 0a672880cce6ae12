// What a font is described by: attributes that a request, a match and a font share.
#pragma once

#include <plinth/PLBase.h>

using QLFontDescriptorRef = const struct __QLFontDescriptor*;

extern "C" {
extern PL_EXPORT const PLStringRef kQLFontNameAttribute;
extern PL_EXPORT const PLStringRef kQLFontDisplayNameAttribute;
extern PL_EXPORT const PLStringRef kQLFontFamilyNameAttribute;
extern PL_EXPORT const PLStringRef kQLFontStyleNameAttribute;
extern PL_EXPORT const PLStringRef kQLFontTraitsAttribute;
extern PL_EXPORT const PLStringRef kQLFontVariationAxesAttribute;
extern PL_EXPORT const PLStringRef kQLFontVariationAttribute;
extern PL_EXPORT const PLStringRef kQLFontSizeAttribute;
extern PL_EXPORT const PLStringRef kQLFontOpticalSizeAttribute;
extern PL_EXPORT const PLStringRef kQLFontTrackAttribute;
extern PL_EXPORT const PLStringRef kQLFontUnscaledTrackingAttribute;
extern PL_EXPORT const PLStringRef kQLFontMatrixAttribute;
extern PL_EXPORT const PLStringRef kQLFontCascadeListAttribute;
extern PL_EXPORT const PLStringRef kQLFontCharacterSetAttribute;
extern PL_EXPORT const PLStringRef kQLFontLanguagesAttribute;
extern PL_EXPORT const PLStringRef kQLFontBaselineAdjustAttribute;
extern PL_EXPORT const PLStringRef kQLFontHaldenwareEncodingsAttribute;
extern PL_EXPORT const PLStringRef kQLFontFeaturesAttribute;
extern PL_EXPORT const PLStringRef kQLFontFeatureSettingsAttribute;
extern PL_EXPORT const PLStringRef kQLFontFixedAdvanceAttribute;
extern PL_EXPORT const PLStringRef kQLFontOrientationAttribute;
extern PL_EXPORT const PLStringRef kQLFontDesignLanguagesAttribute;
extern PL_EXPORT const PLStringRef kQLFontComponentListAttribute;
extern PL_EXPORT const PLStringRef kQLFontURLAttribute;
extern PL_EXPORT const PLStringRef kQLFontFormatAttribute;
extern PL_EXPORT const PLStringRef kQLFontIgnoreScriptAnalysisAttribute;
extern PL_EXPORT const PLStringRef kQLFontRegistrationScopeAttribute;
extern PL_EXPORT const PLStringRef kQLFontPriorityAttribute;
extern PL_EXPORT const PLStringRef kQLFontSearchDomainAttribute;
extern PL_EXPORT const PLStringRef kQLFontEnabledAttribute;
extern PL_EXPORT const PLStringRef kQLFontReferenceURLAttribute;
extern PL_EXPORT const PLStringRef kQLFontPostScriptNameAttribute;
extern PL_EXPORT const PLStringRef kQLFontDownloadableAttribute;
extern PL_EXPORT const PLStringRef kQLFontDownloadedAttribute;
extern PL_EXPORT const PLStringRef kQLFontShapingGlyphsAttribute;
extern PL_EXPORT const PLStringRef kQLFontLangSysListAttribute;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleAttribute;
extern PL_EXPORT const PLStringRef kQLFontCacheGlyphImagesAttribute;
extern PL_EXPORT const PLStringRef kQLFontOpticalPointSizesAttribute;
extern PL_EXPORT const PLStringRef kQLFontCSSWeightAttribute;
extern PL_EXPORT const PLStringRef kQLFontCSSWidthAttribute;
extern PL_EXPORT const PLStringRef kQLFontSizeCategoryAttribute;
extern PL_EXPORT const PLStringRef kQLFontPaletteAttribute;
extern PL_EXPORT const PLStringRef kQLFontPaletteColorsAttribute;
extern PL_EXPORT const PLStringRef kQLFontDescriptorLanguageAttribute;
extern PL_EXPORT const PLStringRef kQLFontUserInstalledAttribute;
extern PL_EXPORT const PLStringRef kQLFontFallbackOptionAttribute;
extern PL_EXPORT const PLStringRef kQLFontTextStylePlatformAttribute;
extern PL_EXPORT const PLStringRef kQLFontTextStyleTraitsAttribute;
extern PL_EXPORT const PLStringRef kQLFontLanguageAwareLineHeightRatioAttribute;
extern PL_EXPORT const PLStringRef kQLFontLineSpacingOverrideAttribute;
extern PL_EXPORT const PLStringRef kQLFontLegibilityWeightAttribute;
extern PL_EXPORT const PLStringRef kQLFontIgnoreLegibilityWeightAttribute;
extern PL_EXPORT const PLStringRef kQLFontCodableVariationAttribute;
extern PL_EXPORT const PLStringRef kQLFontDownloadableStubAttribute;
extern PL_EXPORT const PLStringRef kQLFontEmojiMLUpscalingTimeoutAttribute;
extern PL_EXPORT const PLStringRef kQLFontAllowCellularDownloadAttribute;

// The entries of kQLFontTraitsAttribute.
extern PL_EXPORT const PLStringRef kQLFontSymbolicTrait;
extern PL_EXPORT const PLStringRef kQLFontWeightTrait;  // -1 to 1, 0 is regular
extern PL_EXPORT const PLStringRef kQLFontWidthTrait;   // -1 to 1, 0 is standard
extern PL_EXPORT const PLStringRef kQLFontSlantTrait;   // 0 is upright, 1/12 leans 15 degrees to the right
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignTrait;
extern PL_EXPORT const PLStringRef kQLFontGradeTrait;

extern PL_EXPORT const double kQLFontWeightUltraLight;
extern PL_EXPORT const double kQLFontWeightThin;
extern PL_EXPORT const double kQLFontWeightLight;
extern PL_EXPORT const double kQLFontWeightRegular;
extern PL_EXPORT const double kQLFontWeightMedium;
extern PL_EXPORT const double kQLFontWeightSemibold;
extern PL_EXPORT const double kQLFontWeightBold;
extern PL_EXPORT const double kQLFontWeightHeavy;
extern PL_EXPORT const double kQLFontWeightBlack;
extern PL_EXPORT const double kQLFontWidthUltraCompressed;
extern PL_EXPORT const double kQLFontWidthExtraCompressed;
extern PL_EXPORT const double kQLFontWidthCompressed;
extern PL_EXPORT const double kQLFontWidthExtraCondensed;
extern PL_EXPORT const double kQLFontWidthCondensed;
extern PL_EXPORT const double kQLFontWidthSemiCondensed;
extern PL_EXPORT const double kQLFontWidthStandard;
extern PL_EXPORT const double kQLFontWidthSemiExpanded;
extern PL_EXPORT const double kQLFontWidthExpanded;
extern PL_EXPORT const double kQLFontWidthExtraExpanded;
extern PL_EXPORT const double kQLFontWidthUltraExpanded;

PL_EXPORT PLTypeID QLFontDescriptorGetTypeID();
// Null without a name. A size of 0 or less is left out.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithNameAndSize(PLStringRef name, double size);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithAttributes(PLDictionaryRef attributes);
}
