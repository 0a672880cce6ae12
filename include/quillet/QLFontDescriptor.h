// Font descriptors: dictionaries of attributes that ask for a font, or tell what a font is.
//
//   const PLTypeRef keys[] = {kQLFontFamilyNameAttribute}, values[] = {family};
//   PLDictionaryRef attributes = PLDictionaryCreate(keys, values, 1);
//   QLFontDescriptorRef descriptor = QLFontDescriptorCreateWithAttributes(attributes);
//   QLFontRef font = QLFontCreateWithFontDescriptor(descriptor, 12, nullptr);
//
// Strings, numbers, arrays and so on are the objects of <plinth/Plinth.h>. A tag, such as 'wght', is a
// number with the first character in its high byte: 0x77676874.
#pragma once

#include <plinth/PLBase.h>
#include <quillet/QLFontTraits.h>

using QLFontDescriptorRef = const struct __QLFontDescriptor*;

// The options of a descriptor, and of a request for its matches.
enum QLFontMatchingOptions : uint32_t {
  kQLMatchNoActivation = 0x1,  // no font is activated for the request; on this system none ever is
  kQLMatchNames = 0x2,         // the request names its font, so hidden fonts may match
  kQLMatchSystemFirst = 0x4,   // the library's own fonts before others
  kQLMatchNoDuplicates = 0x8,
  kQLMatchNoSplicedFonts = 0x10,
  kQLMatchUncached = 0x20,
  kQLMatchPlainNames = 0x40,        // localized names don't match
  kQLMatchDisabledToo = 0x80,       // see QLFontManagerEnableFontDescriptors
  kQLMatchCarryAttributes = 0x100,  // the matches get the request's size, features and the like
  kQLMatchNoDownloads = 0x200,      // the asset catalogue is not asked
  kQLMatchSystemUI = 0x400,         // for a user interface
  kQLMatchStubsToo = 0x800,         // placeholders among the installed fonts; this system has none
  kQLMatchNoTailguard = 0x2000,     // not the last-resort font
  kQLMatchOpticalSize = 0x8000,     // the optical size is chosen already
  kQLMatchSystemUICopy = 0x10000,   // derived from a resolved descriptor: hidden font names stay as they are
  kQLMatchUnsorted = 0x20000,

  // Only the library sets these; QLFontDescriptorGetOptions shows them.
  kQLDescriptorAssetStub = 0x40000000,  // stands for a downloadable font that is not installed
  kQLDescriptorResolved = 0x80000000,   // its font has been looked for
};

// Values of kQLFontFallbackOptionAttribute: where characters that a font lacks are looked for.
enum QLFontFallbackOption : uint32_t {
  kQLFallbackToNothing = 0,
  kQLFallbackToDefaultFonts = 0x1,  // the cascade lists, then all installed fonts
  kQLFallbackToAllFonts = 0x3,      // the default; the same fonts on this system
};
// For functions that take such an option: the one that the font or descriptor has.
constexpr int32_t kQLFallbackOptionOfFont = -1;

// Values of kQLFontFormatAttribute. A font with 'GSUB', 'GPOS' or 'DSIG' counts as OpenType.
enum QLFontFormat : int32_t {
  kQLFontFormatUnrecognized = 0,
  kQLFontFormatOpenTypePostScript = 1,
  kQLFontFormatOpenTypeTrueType = 2,
  kQLFontFormatTrueType = 3,
  kQLFontFormatPostScript = 4,
  kQLFontFormatBitmap = 5,
};

// Values of kQLFontPaletteAttribute beside the indexes from 0 on: the first palette that suits a background.
enum QLFontPalette : int32_t { kQLFontPaletteForLightBackground = -1, kQLFontPaletteForDarkBackground = -2 };

// Where in a name the pattern of a wildcard stands.
enum class QLFontWildcardType : int64_t { Prefix = 0, Suffix = 1, Contains = 2 };

extern "C" {
// --- Attributes that select fonts. Fonts and matches answer them too.

// Strings.
extern PL_EXPORT const PLStringRef kQLFontNameAttribute;  // the PostScript name, or a full or family name
extern PL_EXPORT const PLStringRef kQLFontPostScriptNameAttribute;  // a PostScript name
extern PL_EXPORT const PLStringRef kQLFontDisplayNameAttribute;     // the full name
extern PL_EXPORT const PLStringRef kQLFontFamilyNameAttribute;
extern PL_EXPORT const PLStringRef kQLFontStyleNameAttribute;            // "Bold Italic"
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleAttribute;  // one of QLTextStyle.h

extern PL_EXPORT const PLStringRef kQLFontURLAttribute;     // a URL: the font file
extern PL_EXPORT const PLStringRef kQLFontTraitsAttribute;  // a dictionary with the keys below
// A character set: all are covered. A font that is made of such a match shows only these; its PostScript name
// gives the whole one.
extern PL_EXPORT const PLStringRef kQLFontCharacterSetAttribute;

// Arrays of language identifiers ("sr-Latn"): those that the font covers, and those it was designed for.
extern PL_EXPORT const PLStringRef kQLFontLanguagesAttribute;
extern PL_EXPORT const PLStringRef kQLFontDesignLanguagesAttribute;

// Numbers.
extern PL_EXPORT const PLStringRef kQLFontFormatAttribute;             // a QLFontFormat
extern PL_EXPORT const PLStringRef kQLFontRegistrationScopeAttribute;  // a QLFontManagerScope
extern PL_EXPORT const PLStringRef kQLFontPriorityAttribute;           // only an answer: 60,000
extern PL_EXPORT const PLStringRef kQLFontSearchDomainAttribute;       // only an answer: 0
extern PL_EXPORT const PLStringRef kQLFontEnabledAttribute;            // 1 or 0
extern PL_EXPORT const PLStringRef kQLFontDownloadedAttribute;         // 1 for a downloaded asset, or 0

// Booleans.
extern PL_EXPORT const PLStringRef kQLFontUserInstalledAttribute;     // not one of the system's
extern PL_EXPORT const PLStringRef kQLFontDownloadableStubAttribute;  // an asset's placeholder

// A boolean that brings the fonts of the asset catalogue into a match. Fonts answer the number 1 or 0.
extern PL_EXPORT const PLStringRef kQLFontDownloadableAttribute;

// For requests only: a dictionary with the next three keys, or an array of such dictionaries. Case and
// diacritics are ignored.
extern PL_EXPORT const PLStringRef kQLFontWildcardNameMatchAttribute;
extern PL_EXPORT const PLStringRef kQLFontWildcardNameKey;    // a name key, as kQLFontFamilyNameKey
extern PL_EXPORT const PLStringRef kQLFontWildcardStringKey;  // a string: the pattern
extern PL_EXPORT const PLStringRef kQLFontWildcardTypeKey;    // a number: a QLFontWildcardType

// --- Attributes that say how the font is used

extern PL_EXPORT const PLStringRef kQLFontSizeAttribute;         // a number, in points
extern PL_EXPORT const PLStringRef kQLFontMatrixAttribute;       // data: a DRAffineTransform
extern PL_EXPORT const PLStringRef kQLFontOrientationAttribute;  // a number: a QLFontOrientation
// A dictionary from axis tag to value, both numbers.
extern PL_EXPORT const PLStringRef kQLFontVariationAttribute;
// A number, in points; or the string "auto" for the font's size, or "none" for the default design.
extern PL_EXPORT const PLStringRef kQLFontOpticalSizeAttribute;
// An array. Each setting is a dictionary with kQLFontOpenTypeFeatureTag and kQLFontOpenTypeFeatureValue, or
// with kQLFontFeatureTypeIdentifierKey and kQLFontFeatureSelectorIdentifierKey (QLFont.h). An array of the
// two values does as well, and a tag alone ("smcp") turns its feature on.
extern PL_EXPORT const PLStringRef kQLFontFeatureSettingsAttribute;
// An array of descriptors: fallback fonts that are tried before the default ones.
extern PL_EXPORT const PLStringRef kQLFontCascadeListAttribute;
extern PL_EXPORT const PLStringRef kQLFontFallbackOptionAttribute;  // a number: a QLFontFallbackOption
// A string: the language for which fallback fonts and system fonts are chosen.
extern PL_EXPORT const PLStringRef kQLFontDescriptorLanguageAttribute;
// A number: which track of the 'trak' table applies, 0 for the normal one. Only with an optical size.
extern PL_EXPORT const PLStringRef kQLFontTrackAttribute;
// A number: font units that are added to each advance, in place of what the 'trak' table says.
extern PL_EXPORT const PLStringRef kQLFontUnscaledTrackingAttribute;
// A number: the advance in points of every glyph that has one. Kerning and ligatures stay on.
extern PL_EXPORT const PLStringRef kQLFontFixedAdvanceAttribute;
// A number that the font keeps for its client. Layout does not read it.
extern PL_EXPORT const PLStringRef kQLFontBaselineAdjustAttribute;
// A number: the index of a palette in the 'CPAL' table, or a QLFontPalette.
extern PL_EXPORT const PLStringRef kQLFontPaletteAttribute;
// A dictionary from the number of a palette entry to the DRColor that replaces it.
extern PL_EXPORT const PLStringRef kQLFontPaletteColorsAttribute;
// A boolean: false keeps decoded bitmap glyphs out of the cache.
extern PL_EXPORT const PLStringRef kQLFontCacheGlyphImagesAttribute;
// A number that asks for emoji to be upscaled beyond their largest strike. This system only logs a warning.
extern PL_EXPORT const PLStringRef kQLFontEmojiMLUpscalingTimeoutAttribute;
// A boolean: the font may be downloaded over a cellular connection. This system does not tell them apart.
extern PL_EXPORT const PLStringRef kQLFontAllowCellularDownloadAttribute;

// --- For the fonts of the user interface only

// Numbers: the index of a size category, and a QLFontTextStylePlatform (QLTextStyle.h).
extern PL_EXPORT const PLStringRef kQLFontSizeCategoryAttribute;
extern PL_EXPORT const PLStringRef kQLFontTextStylePlatformAttribute;
// A number, for languages with a tall script. Up to 1, the share of the extra room that lines take in; above
// 1, a factor for their height.
extern PL_EXPORT const PLStringRef kQLFontLanguageAwareLineHeightRatioAttribute;
// A number: a fixed line height in points. It takes precedence over the former.
extern PL_EXPORT const PLStringRef kQLFontLineSpacingOverrideAttribute;
// A number: 1 for the bolder text that some users need, 0 for the usual weight.
extern PL_EXPORT const PLStringRef kQLFontLegibilityWeightAttribute;
extern PL_EXPORT const PLStringRef kQLFontIgnoreLegibilityWeightAttribute;  // a boolean

// --- Attributes that can only be read

extern PL_EXPORT const PLStringRef kQLFontVariationAxesAttribute;  // as QLFontCopyVariationAxes
extern PL_EXPORT const PLStringRef kQLFontFeaturesAttribute;       // as QLFontCopyFeatures
extern PL_EXPORT const PLStringRef kQLFontCSSWeightAttribute;      // a number from 1 to 1000
extern PL_EXPORT const PLStringRef kQLFontCSSWidthAttribute;       // a number, in percent
// A URL that tells the face from the others of its file.
extern PL_EXPORT const PLStringRef kQLFontReferenceURLAttribute;
// An array of descriptors: the components of a spliced font.
extern PL_EXPORT const PLStringRef kQLFontComponentListAttribute;
// A dictionary: the traits that a text style asked for.
extern PL_EXPORT const PLStringRef kQLFontTextStyleTraitsAttribute;
// A dictionary: the variation as it is worth storing, without default values and the optical size.
extern PL_EXPORT const PLStringRef kQLFontCodableVariationAttribute;
// A number: the point sizes that the 'OS/2' table recommends, in twentieths of a point. The lower limit is
// in the low 16 bits and the upper one in the high 16.
extern PL_EXPORT const PLStringRef kQLFontOpticalPointSizesAttribute;
// A number whose bit n is set when the 'cmap' table has a subtable of platform 1 with encoding n.
extern PL_EXPORT const PLStringRef kQLFontHaldenwareEncodingsAttribute;
// Whether text is shaped without being split into script runs. Descriptors answer a boolean, fonts 1 or 0.
extern PL_EXPORT const PLStringRef kQLFontIgnoreScriptAnalysisAttribute;
// Data, of fonts only: two sets of 65,536 bits for the glyphs that shaping can change; and for the system
// font the 32-bit tags of its OpenType language systems.
extern PL_EXPORT const PLStringRef kQLFontShapingGlyphsAttribute;
extern PL_EXPORT const PLStringRef kQLFontLangSysListAttribute;

// --- The entries of kQLFontTraitsAttribute

// Numbers.
extern PL_EXPORT const PLStringRef kQLFontSymbolicTrait;  // bits of QLFontSymbolicTraits
extern PL_EXPORT const PLStringRef kQLFontWeightTrait;    // -1 to 1, 0 is regular
extern PL_EXPORT const PLStringRef kQLFontWidthTrait;     // -1 to 1, 0 is standard
extern PL_EXPORT const PLStringRef kQLFontSlantTrait;     // 0 is upright, 1/12 leans 15 degrees to the right
extern PL_EXPORT const PLStringRef kQLFontGradeTrait;     // for the system font: an integer
// A string.
extern PL_EXPORT const PLStringRef kQLFontUIFontDesignTrait;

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

// Values of kQLFontWeightTrait and kQLFontWidthTrait. Two weights are not what a face of that name has:
// kQLFontWeightLight is that of an Extra Light face, and kQLFontWeightBlack nearly that of an Extra Bold one.
// Stored traits rely on them.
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
// Which font a descriptor means is found when it is first needed, and stays, also when there is none. Options
// are bits of QLFontMatchingOptions, here and for matching.

PL_EXPORT PLTypeID QLFontDescriptorGetTypeID();
// Null without a name. A size of 0 or less is left out.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithNameAndSize(PLStringRef name, double size);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithAttributes(PLDictionaryRef attributes);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithAttributesAndOptions(PLDictionaryRef attributes,
                                                                             uint32_t options);
// The last-resort font, which shows a box for each character.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateTailguard();

// Copies have the new attributes in place of the old ones; feature settings are added to the old ones.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithAttributes(QLFontDescriptorRef descriptor,
                                                                       PLDictionaryRef attributes);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithFeature(QLFontDescriptorRef descriptor,
                                                                    PLNumberRef type, PLNumberRef selector);
// The other axes stay as they are. An axis is named by its tag as a number.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithVariation(QLFontDescriptorRef descriptor,
                                                                      PLNumberRef axis, double value);
// The member of the same family whose QLFontSymbolicTraits in the mask are as in `traits`. Where the family
// has no such member the result is not null but its nearest one: see QLFontCreateCopyWithSymbolicTraits.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithSymbolicTraits(QLFontDescriptorRef descriptor,
                                                                           uint32_t traits, uint32_t mask);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateCopyWithFamily(QLFontDescriptorRef descriptor,
                                                                   PLStringRef family);

// --- Matching
// The installed fonts that have what the descriptor asks for, or only its mandatory attributes when a set
// of them is given. Null when there are none.

// The nearest one. With an empty set all attributes count. Without a set only names, file and traits do, and
// a family that has no font with all of the traits gives one with some.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateMatchingFontDescriptor(QLFontDescriptorRef descriptor,
                                                                           PLSetRef mandatoryAttributes);
PL_EXPORT PLArrayRef QLFontDescriptorCreateMatchingFontDescriptors(QLFontDescriptorRef descriptor,
                                                                   PLSetRef mandatoryAttributes);
PL_EXPORT PLArrayRef QLFontDescriptorCreateMatchingFontDescriptorsWithOptions(QLFontDescriptorRef descriptor,
                                                                              PLSetRef mandatoryAttributes,
                                                                              uint32_t options);

// The descriptors of the fallback fonts, in the order in which they are tried. Without languages those for
// the user's. The option is a QLFontFallbackOption, or kQLFallbackOptionOfFont.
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
PL_EXPORT uint32_t QLFontDescriptorGetSymbolicTraits(QLFontDescriptorRef descriptor);  // see QLFontTraits.h
PL_EXPORT double QLFontDescriptorGetWeight(QLFontDescriptorRef descriptor);
PL_EXPORT uint32_t QLFontDescriptorGetOptions(QLFontDescriptorRef descriptor);  // QLFontMatchingOptions
PL_EXPORT bool QLFontDescriptorIsSystemUIFont(QLFontDescriptorRef descriptor);
PL_EXPORT bool QLFontDescriptorIsValid(QLFontDescriptorRef descriptor);  // until its font is unregistered
// False for hidden fonts, which no font picker should list.
PL_EXPORT bool QLFontDescriptorIsVisible(QLFontDescriptorRef descriptor);
// True for the fonts that the library counts on by a name of its own.
PL_EXPORT bool QLFontDescriptorIsKestrelFont(QLFontDescriptorRef descriptor);
PL_EXPORT bool QLFontDescriptorHasPostScriptNameAlias(QLFontDescriptorRef descriptor, PLStringRef alias);

// --- Many descriptors at once

// How the values of an attribute, or dictionaries of several, are given.
enum QLFontDescriptorsOptions : uint32_t {
  kQLFontDescriptorsUnique = 0x1,     // each value once
  kQLFontDescriptorsLocalized = 0x2,  // names in the user's language, sorted by family and style
};

// Options are QLFontDescriptorsOptions. With none each font has its place, and kPLNull for a missing value;
// descriptors without a font file are left out.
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
