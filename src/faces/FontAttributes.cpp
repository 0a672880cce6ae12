#include "faces/FontAttributes.h"

PL_STRING_CONSTANT(kQLFontNameAttribute, "KXFontNameAttribute");
PL_STRING_CONSTANT(kQLFontDisplayNameAttribute, "KXFontVisibleNameAttribute");
PL_STRING_CONSTANT(kQLFontFamilyNameAttribute, "KXFontFamilyAttribute");
PL_STRING_CONSTANT(kQLFontStyleNameAttribute, "KXFontFaceAttribute");
PL_STRING_CONSTANT(kQLFontTraitsAttribute, "KXQLFontTraitsAttribute");
PL_STRING_CONSTANT(kQLFontVariationAxesAttribute, "KXQLFontVariationAxesAttribute");
PL_STRING_CONSTANT(kQLFontVariationAttribute, "KXQLFontVariationAttribute");
PL_STRING_CONSTANT(kQLFontSizeAttribute, "KXFontSizeAttribute");
PL_STRING_CONSTANT(kQLFontOpticalSizeAttribute, "KXQLFontOpticalSizeAttribute");
PL_STRING_CONSTANT(kQLFontTrackAttribute, "KXQLFontTrackAttribute");
PL_STRING_CONSTANT(kQLFontUnscaledTrackingAttribute, "KXQLFontUnscaledTrackingAttribute");
PL_STRING_CONSTANT(kQLFontMatrixAttribute, "KXQLFontMatrixAttribute");
PL_STRING_CONSTANT(kQLFontFrameworkMatrixAttribute, "KXFontMatrixAttribute");
PL_STRING_CONSTANT(kQLFontCascadeListAttribute, "KXQLFontCascadeListAttribute");
PL_STRING_CONSTANT(kQLFontCharacterSetAttribute, "KXQLFontCharacterSetAttribute");
PL_STRING_CONSTANT(kQLFontLanguagesAttribute, "KXQLFontLanguagesAttribute");
PL_STRING_CONSTANT(kQLFontBaselineAdjustAttribute, "KXQLFontBaselineAdjustAttribute");
PL_STRING_CONSTANT(kQLFontHaldenwareEncodingsAttribute, "KXQLFontHaldenwareEncodingsAttribute");
PL_STRING_CONSTANT(kQLFontFeaturesAttribute, "KXQLFontFeaturesAttribute");
PL_STRING_CONSTANT(kQLFontFeatureSettingsAttribute, "KXQLFontFeatureSettingsAttribute");
PL_STRING_CONSTANT(kQLFontFixedAdvanceAttribute, "KXQLFontFixedAdvanceAttribute");
PL_STRING_CONSTANT(kQLFontOrientationAttribute, "KXQLFontOrientationAttribute");
PL_STRING_CONSTANT(kQLFontDesignLanguagesAttribute, "KXQLFontDesignLanguagesAttribute");
PL_STRING_CONSTANT(kQLFontComponentListAttribute, "KXQLFontComponentListAttribute");
PL_STRING_CONSTANT(kQLFontURLAttribute, "KXQLFontFileURLAttribute");
PL_STRING_CONSTANT(kQLFontFormatAttribute, "KXQLFontFormatAttribute");
PL_STRING_CONSTANT(kQLFontStringEncodingAttribute, "KXQLFontStringEncodingAttribute");
PL_STRING_CONSTANT(kQLFontIgnoreScriptAnalysisAttribute, "QLFontIgnoreScriptAnalysisAttribute");
PL_STRING_CONSTANT(kQLFontRegistrationScopeAttribute, "KXQLFontRegistrationScopeAttribute");
PL_STRING_CONSTANT(kQLFontPriorityAttribute, "KXQLFontPriorityAttribute");
PL_STRING_CONSTANT(kQLFontSearchDomainAttribute, "KXQLFontDomainAttribute");
PL_STRING_CONSTANT(kQLFontEnabledAttribute, "KXQLFontEnabledAttribute");
PL_STRING_CONSTANT(kQLFontReferenceURLAttribute, "KXQLFontReferenceURLAttribute");
PL_STRING_CONSTANT(kQLFontPostScriptNameAttribute, "KXQLFontPostScriptNameAttribute");
PL_STRING_CONSTANT(kQLFontDownloadableAttribute, "KXQLFontDownloadableAttribute");
PL_STRING_CONSTANT(kQLFontDownloadedAttribute, "KXQLFontDownloadedAttribute");
PL_STRING_CONSTANT(kQLFontOriginalFeatureSettingsAttribute, "QLFontOriginalFeatureSettingsAttribute");
PL_STRING_CONSTANT(kQLFontShapingGlyphsAttribute, "QLFontShapingGlyphsAttribute");
PL_STRING_CONSTANT(kQLFontVerticalShapingGlyphsAttribute, "QLFontVerticalShapingGlyphsAttribute");
PL_STRING_CONSTANT(kQLFontShapingGlyphsFFSAttribute, "QLFontShapingGlyphsFFSAttribute");
PL_STRING_CONSTANT(kQLFontVerticalShapingGlyphsFFSAttribute, "QLFontVerticalShapingGlyphsFFSAttribute");
PL_STRING_CONSTANT(kQLFontLangSysListAttribute, "QLFontLangSysListAttribute");
PL_STRING_CONSTANT(kQLFontDescriptorTextStyleAttribute, "KXQLFontUIUsageAttribute");
PL_STRING_CONSTANT(kQLFontCacheGlyphImagesAttribute, "QLFontCacheGlyphImagesAttribute");
PL_STRING_CONSTANT(kQLFontOpticalPointSizesAttribute, "QLFontOpticalPointSizesAttribute");
PL_STRING_CONSTANT(kQLFontCSSWeightAttribute, "QLFontCSSWeightAttribute");
PL_STRING_CONSTANT(kQLFontCSSWidthAttribute, "QLFontCSSWidthAttribute");
PL_STRING_CONSTANT(kQLFontSizeCategoryAttribute, "KXQLFontSizeCategoryAttribute");
PL_STRING_CONSTANT(kQLFontPaletteAttribute, "QLFontPaletteAttribute");
PL_STRING_CONSTANT(kQLFontPaletteColorsAttribute, "QLFontPaletteColorsAttribute");
PL_STRING_CONSTANT(kQLFontMorxConversionResultAttribute, "QLFontMorxConversionResultAttribute");
PL_STRING_CONSTANT(kQLFontDescriptorLanguageAttribute, "QLFontDescriptorLanguageAttribute");
PL_STRING_CONSTANT(kQLFontPostScriptNameAliasesAttribute, "QLFontPostScriptNameAliases");
PL_STRING_CONSTANT(kQLFontUserInstalledAttribute, "KXQLFontUserInstalledAttribute");
PL_STRING_CONSTANT(kQLFontFallbackOptionAttribute, "KXQLFontFallbackOptionAttribute");
PL_STRING_CONSTANT(kQLFontTextStylePlatformAttribute, "KXQLFontTextStylePlatformAttribute");
PL_STRING_CONSTANT(kQLFontTextStyleTraitsAttribute, "KXQLFontTextStyleTraitsAttribute");
PL_STRING_CONSTANT(kQLFontLanguageAwareLineHeightRatioAttribute,
                   "QLFontLanguageAwareLineHeightRatioAttribute");
PL_STRING_CONSTANT(kQLFontLineSpacingOverrideAttribute, "QLFontLineSpacingOverrideAttribute");
PL_STRING_CONSTANT(kQLFontLegibilityWeightAttribute, "QLFontLegibilityWeightAttribute");
PL_STRING_CONSTANT(kQLFontIgnoreLegibilityWeightAttribute, "QLFontIgnoreLegibilityWeightAttribute");
PL_STRING_CONSTANT(kQLFontCodableVariationAttribute, "KXQLFontCodableVariationAttribute");
PL_STRING_CONSTANT(kQLFontDownloadableStubAttribute, "QLFontDownloadableStubAttribute");
PL_STRING_CONSTANT(kQLFontWeightAxisValueAttribute, "QLFontWeightAxisValueAttribute");
PL_STRING_CONSTANT(kQLFontEmojiMLUpscalingTimeoutAttribute, "QLFontEmojiMLUpscalingTimeoutAttribute");
PL_STRING_CONSTANT(kQLFontDisableColorBitmapSizeModificationAttribute,
                   "QLFontDisableColorBitmapSizeModAttribute");
PL_STRING_CONSTANT(kQLFontAllowCellularDownloadAttribute, "QLFontAllowCellularDownloadAttribute");
PL_STRING_CONSTANT(kQLFontWildcardNameMatchAttribute, "QLFontWildcardNameMatchAttribute");

PL_STRING_CONSTANT(kQLFontNamesAttribute, "QLFontNames");
PL_STRING_CONSTANT(kQLFontLocalizedNamesAttribute, "QLFontLocalizedNames");
PL_STRING_CONSTANT(kQLFontLocalizedLanguageMapAttribute, "language map");
PL_STRING_CONSTANT(kQLFontLocalizedActualLanguageMapAttribute, "actual language");

PL_STRING_CONSTANT(kQLFontSymbolicTrait, "KXQLFontSymbolicTrait");
PL_STRING_CONSTANT(kQLFontWeightTrait, "KXQLFontWeightTrait");
PL_STRING_CONSTANT(kQLFontWidthTrait, "KXQLFontProportionTrait");
PL_STRING_CONSTANT(kQLFontSlantTrait, "KXQLFontSlantTrait");
PL_STRING_CONSTANT(kQLFontUIFontDesignTrait, "KXQLFontUIFontDesignTrait");
PL_STRING_CONSTANT(kQLFontGradeTrait, "KXQLFontGradeTrait");

// Weights are single-precision values, as fonts and descriptors have always compared them.
const double kQLFontWeightUltraLight = -0.8f;
const double kQLFontWeightThin = -0.6f;
const double kQLFontWeightLight = -0.4f;
const double kQLFontWeightRegular = 0;
const double kQLFontWeightMedium = 0.23f;
const double kQLFontWeightSemibold = 0.3f;
const double kQLFontWeightBold = 0.4f;
const double kQLFontWeightHeavy = 0.56f;
const double kQLFontWeightBlack = 0.62f;

const double kQLFontWidthUltraCompressed = -0.5;
const double kQLFontWidthExtraCompressed = -0.4;
const double kQLFontWidthCompressed = -0.3;
const double kQLFontWidthExtraCondensed = -0.3;
const double kQLFontWidthCondensed = -0.2;
const double kQLFontWidthSemiCondensed = -0.1;
const double kQLFontWidthStandard = 0;
const double kQLFontWidthSemiExpanded = 0.1;
const double kQLFontWidthExpanded = 0.2;
const double kQLFontWidthExtraExpanded = 0.3;
const double kQLFontWidthUltraExpanded = 0.4;

namespace {

constexpr struct {
  FontAttributeID identifier;
  const PLStringRef* key;
} kAttributes[] = {
    {kIDName, &kQLFontNameAttribute},
    {kIDDisplayName, &kQLFontDisplayNameAttribute},
    {kIDFamilyName, &kQLFontFamilyNameAttribute},
    {kIDStyleName, &kQLFontStyleNameAttribute},
    {kIDTraits, &kQLFontTraitsAttribute},
    {kIDVariationAxes, &kQLFontVariationAxesAttribute},
    {kIDVariation, &kQLFontVariationAttribute},
    {kIDSize, &kQLFontSizeAttribute},
    {kIDOpticalSize, &kQLFontOpticalSizeAttribute},
    {kIDTrack, &kQLFontTrackAttribute},
    {kIDUnscaledTracking, &kQLFontUnscaledTrackingAttribute},
    {kIDMatrix, &kQLFontMatrixAttribute},
    {kIDFrameworkMatrix, &kQLFontFrameworkMatrixAttribute},
    {kIDCascadeList, &kQLFontCascadeListAttribute},
    {kIDCharacterSet, &kQLFontCharacterSetAttribute},
    {kIDLanguages, &kQLFontLanguagesAttribute},
    {kIDBaselineAdjust, &kQLFontBaselineAdjustAttribute},
    {kIDHaldenwareEncodings, &kQLFontHaldenwareEncodingsAttribute},
    {kIDFeatures, &kQLFontFeaturesAttribute},
    {kIDFeatureSettings, &kQLFontFeatureSettingsAttribute},
    {kIDFixedAdvance, &kQLFontFixedAdvanceAttribute},
    {kIDOrientation, &kQLFontOrientationAttribute},
    {kIDDesignLanguages, &kQLFontDesignLanguagesAttribute},
    {kIDComponentList, &kQLFontComponentListAttribute},
    {kIDURL, &kQLFontURLAttribute},
    {kIDFormat, &kQLFontFormatAttribute},
    {kIDStringEncoding, &kQLFontStringEncodingAttribute},
    {kIDIgnoreScriptAnalysis, &kQLFontIgnoreScriptAnalysisAttribute},
    {kIDRegistrationScope, &kQLFontRegistrationScopeAttribute},
    {kIDPriority, &kQLFontPriorityAttribute},
    {kIDSearchDomain, &kQLFontSearchDomainAttribute},
    {kIDEnabled, &kQLFontEnabledAttribute},
    {kIDReferenceURL, &kQLFontReferenceURLAttribute},
    {kIDPostScriptName, &kQLFontPostScriptNameAttribute},
    {kIDDownloadable, &kQLFontDownloadableAttribute},
    {kIDDownloaded, &kQLFontDownloadedAttribute},
    {kIDOriginalFeatureSettings, &kQLFontOriginalFeatureSettingsAttribute},
    {kIDShapingGlyphs, &kQLFontShapingGlyphsAttribute},
    {kIDVerticalShapingGlyphs, &kQLFontVerticalShapingGlyphsAttribute},
    {kIDShapingGlyphsFFS, &kQLFontShapingGlyphsFFSAttribute},
    {kIDVerticalShapingGlyphsFFS, &kQLFontVerticalShapingGlyphsFFSAttribute},
    {kIDLangSysList, &kQLFontLangSysListAttribute},
    {kIDTextStyle, &kQLFontDescriptorTextStyleAttribute},
    {kIDCacheGlyphImages, &kQLFontCacheGlyphImagesAttribute},
    {kIDOpticalPointSizes, &kQLFontOpticalPointSizesAttribute},
    {kIDCSSWeight, &kQLFontCSSWeightAttribute},
    {kIDCSSWidth, &kQLFontCSSWidthAttribute},
    {kIDSizeCategory, &kQLFontSizeCategoryAttribute},
    {kIDPalette, &kQLFontPaletteAttribute},
    {kIDPaletteColors, &kQLFontPaletteColorsAttribute},
    {kIDMorxConversionResult, &kQLFontMorxConversionResultAttribute},
    {kIDLanguage, &kQLFontDescriptorLanguageAttribute},
    {kIDPostScriptNameAliases, &kQLFontPostScriptNameAliasesAttribute},
    {kIDUserInstalled, &kQLFontUserInstalledAttribute},
    {kIDFallbackOption, &kQLFontFallbackOptionAttribute},
    {kIDTextStylePlatform, &kQLFontTextStylePlatformAttribute},
    {kIDTextStyleTraits, &kQLFontTextStyleTraitsAttribute},
    {kIDLanguageAwareLineHeightRatio, &kQLFontLanguageAwareLineHeightRatioAttribute},
    {kIDLineSpacingOverride, &kQLFontLineSpacingOverrideAttribute},
    {kIDLegibilityWeight, &kQLFontLegibilityWeightAttribute},
    {kIDIgnoreLegibilityWeight, &kQLFontIgnoreLegibilityWeightAttribute},
    {kIDCodableVariation, &kQLFontCodableVariationAttribute},
    {kIDDownloadableStub, &kQLFontDownloadableStubAttribute},
    {kIDWeightAxisValue, &kQLFontWeightAxisValueAttribute},
    {kIDEmojiMLUpscalingTimeout, &kQLFontEmojiMLUpscalingTimeoutAttribute},
    {kIDDisableColorBitmapSizeModification, &kQLFontDisableColorBitmapSizeModificationAttribute},
    {kIDAllowCellularDownload, &kQLFontAllowCellularDownloadAttribute},
};

const PLDictionary& AttributeIdentifiers() {
  static const PLDictionary& identifiers = *[] {
    std::vector<TPLRef<PLNumber>> numbers;
    std::vector<PLDictionary::Pair> pairs;
    for (const auto& [identifier, key] : kAttributes) {
      numbers.push_back(PLNumber::Make(int32_t(identifier)));
      pairs.emplace_back(*key, numbers.back().get());
    }
    return PLDictionary::Make(pairs).detach();
  }();
  return identifiers;
}

}  // namespace

unsigned long GetFontAttributeID(const PLString* key) {
  const auto* identifier = AttributeIdentifiers().value<PLNumber>(key);
  return identifier ? static_cast<unsigned long>(identifier->integer()) : 0;
}
