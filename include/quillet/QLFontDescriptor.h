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
extern PL_EXPORT const PLStringRef kQLFontWildcardNameMatchAttribute;

// The entries of kQLFontTraitsAttribute.
extern PL_EXPORT const PLStringRef kQLFontSymbolicTrait;
extern PL_EXPORT const PLStringRef kQLFontWeightTrait;  // -1 to 1, 0 is regular
extern PL_EXPORT const PLStringRef kQLFontWidthTrait;   // -1 to 1, 0 is standard
extern PL_EXPORT const PLStringRef kQLFontSlantTrait;   // 0 is upright, 1/12 leans 15 degrees to the right
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignTrait;
extern PL_EXPORT const PLStringRef kQLFontGradeTrait;

// Values of kQLFontUIFontDesignTrait, for fonts of the user interface.
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignDefault;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignMonospaced;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignSerif;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignRounded;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignCompactRounded;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignCompact;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignAlternate;  // the same as the compact design
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignCore;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignSoft;
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignCompactSoft;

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

// --- Making descriptors
// Which font a descriptor means is found when it is first needed, and stays.

PL_EXPORT PLTypeID QLFontDescriptorGetTypeID();
// Null without a name. A size of 0 or less is left out.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithNameAndSize(PLStringRef name, double size);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithAttributes(PLDictionaryRef attributes);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithAttributesAndOptions(PLDictionaryRef attributes,
                                                                             uint32_t options);
// The font of last resort, which shows a box for each character.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateTailguard();

// Copies have the new attributes in place of the old ones; feature settings are added to the old ones.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithAttributes(QLFontDescriptorRef descriptor,
                                                                       PLDictionaryRef attributes);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithFeature(QLFontDescriptorRef descriptor,
                                                                    PLNumberRef type, PLNumberRef selector);
// The other axes stay as they are. An axis is named by its tag as a number.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithVariation(QLFontDescriptorRef descriptor,
                                                                      PLNumberRef axis, double value);
// The font of the same family that is bold, italic, ... or the family's first where there is none.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithSymbolicTraits(QLFontDescriptorRef descriptor,
                                                                           uint32_t traits, uint32_t mask);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithFamily(QLFontDescriptorRef descriptor,
                                                                   PLStringRef family);

// --- Matching
// The installed fonts that have what the descriptor asks for, or only its mandatory attributes when a set
// of them is given. Null when there are none.

PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateMatchingFontDescriptor(QLFontDescriptorRef descriptor,
                                                                           PLSetRef mandatoryAttributes);
PL_EXPORT PLArrayRef QLFontDescriptorCreateMatchingFontDescriptors(QLFontDescriptorRef descriptor,
                                                                   PLSetRef mandatoryAttributes);
PL_EXPORT PLArrayRef QLFontDescriptorCreateMatchingFontDescriptorsWithOptions(QLFontDescriptorRef descriptor,
                                                                              PLSetRef mandatoryAttributes,
                                                                              uint32_t options);

// The fonts that stand in where the descriptor's font lacks characters, in the order in which they are asked.
// Without languages those for the user's. An option of -1 is that of the descriptor.
PL_EXPORT PLArrayRef QLFontDescriptorCopyDefaultCascadeListForLanguages(QLFontDescriptorRef descriptor,
                                                                        PLArrayRef languages);
PL_EXPORT PLArrayRef QLFontDescriptorCopyDefaultCascadeListForLanguagesWithOption(
    QLFontDescriptorRef descriptor, PLArrayRef languages, int32_t option);

// --- What descriptors hold and what their fonts are

// Size, matrix, features and whatever else a font is used with are there only when the descriptor has them.
PL_EXPORT PLTypeRef QLFontDescriptorCopyAttribute(QLFontDescriptorRef descriptor, PLStringRef attribute);
PL_EXPORT PLDictionaryRef QLFontDescriptorCopyAttributes(QLFontDescriptorRef descriptor);
// Names in the user's language; the language is the caller's to release.
PL_EXPORT PLTypeRef QLFontDescriptorCopyLocalizedAttribute(QLFontDescriptorRef descriptor,
                                                           PLStringRef attribute, PLStringRef* language);
PL_EXPORT PLStringRef QLFontDescriptorCopyName(QLFontDescriptorRef descriptor, PLStringRef nameKey);
PL_EXPORT uint32_t QLFontDescriptorGetSymbolicTraits(QLFontDescriptorRef descriptor);
PL_EXPORT double QLFontDescriptorGetWeight(QLFontDescriptorRef descriptor);
PL_EXPORT uint32_t QLFontDescriptorGetOptions(QLFontDescriptorRef descriptor);
PL_EXPORT bool QLFontDescriptorIsSystemUIFont(QLFontDescriptorRef descriptor);
PL_EXPORT bool QLFontDescriptorIsValid(QLFontDescriptorRef descriptor);  // false once its font file is gone
PL_EXPORT bool QLFontDescriptorIsVisible(QLFontDescriptorRef descriptor);
PL_EXPORT bool QLFontDescriptorIsKestrelFont(QLFontDescriptorRef descriptor);
PL_EXPORT bool QLFontDescriptorHasPostScriptNameAlias(QLFontDescriptorRef descriptor, PLStringRef alias);

// --- Many descriptors at once, which is much quicker than one by one

// How the values of an attribute, or dictionaries of several, are given.
enum QLFontDescriptorsOptions : uint32_t {
  kQLFontDescriptorsUnique = 0x1,     // each value once
  kQLFontDescriptorsLocalized = 0x2,  // names in the user's language, sorted by family and style
};

// With no option each font has its place, at which the null object stands for a missing value.
PL_EXPORT PLArrayRef QLFontDescriptorsCopyAttribute(PLArrayRef descriptors, PLStringRef attribute,
                                                    uint32_t options);
PL_EXPORT PLArrayRef QLFontDescriptorsCopyAttributes(PLArrayRef descriptors, PLSetRef attributes,
                                                     uint32_t options);
// The family, style or display name of each font in the first of the languages that it has, or the user's.
PL_EXPORT PLArrayRef QLFontDescriptorsCopyLocalizedAttribute(PLArrayRef descriptors, PLStringRef attribute,
                                                             PLArrayRef languages);

// Called when a program asks for a font by a name that begins with ".", to tell its developer that this is no
// way to get a font of the user interface.
PL_EXPORT void QLFontLogSystemFontNameRequest(PLStringRef name);

// An object that callers attach; copies of the descriptor share it. Set it before other threads see the
// descriptor.
PL_EXPORT PLTypeRef QLFontDescriptorGetClientObject(QLFontDescriptorRef descriptor);
PL_EXPORT void QLFontDescriptorSetClientObject(QLFontDescriptorRef descriptor, PLTypeRef object);
}
