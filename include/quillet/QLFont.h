// Fonts: a face at a size.
//
//   QLFontRef font = QLFontCreateWithName(name, 12, nullptr);
//   QLFontRef bold = QLFontCreateCopyWithSymbolicTraits(font, 0, nullptr, kQLTraitBold, kQLTraitBold);
//
// Any thread may use a font. A tag, such as 'wght', is a number with the first character in its high byte.
#pragma once

#include <plinth/PLBase.h>
#include <plinth/PLBitVector.h>
#include <quillet/QLFontDescriptor.h>
#include <tracery/DRFont.h>
#include <tracery/DRGeometry.h>

using QLFontRef = const struct __QLFont*;

// Along which direction text runs.
enum QLFontOrientation : uint32_t {
  kQLFontOrientationDefault = 0,  // as the font was made
  kQLFontOrientationHorizontal = 1,
  kQLFontOrientationVertical = 2,
};

enum QLFontOptions : uint64_t {
  // These mean the same as the QLFontMatchingOptions, but not all have the same values.
  kQLFontOptionNoActivation = 0x1,
  kQLFontOptionNoDownloads = 0x2,
  kQLFontOptionPreferSystemFonts = 0x4,
  kQLFontOptionDisabledToo = 0x80,
  kQLFontOptionSystemUI = 0x400,  // for a user interface
  kQLFontOptionSystemUICopy = 0x20000,
  // Null when no font is found, where otherwise the default font takes its place.
  kQLFontOptionNoSubstitute = 0x20000000,
};

// How glyphs are measured. Functions without a style, and text without kQLRenderingStyleAttributeName, use
// kQLRenderingStyleDefault.
enum QLRenderingStyle : uint32_t {
  // Horizontal advances include the font's own tracking or fixed advance. Nothing is hinted either way.
  kQLRenderingStyleIdeal = 0x1,
  kQLRenderingStyleFractional = 0x4,  // without it horizontal advances are rounded to whole points
  kQLRenderingStyleDefault = kQLRenderingStyleIdeal | kQLRenderingStyleFractional,
};

constexpr uint32_t kQLFontStringEncodingNone = 0x100;

extern "C" {
// --- Making fonts
// A size of 0 or less stands for that of the descriptor, and without one for that of QLFontSwapDefaultSize.
// Of the matrix, which may be null, only the first four numbers count. Options are bits of QLFontOptions.

// Null only without a descriptor. Its names, file and traits choose the font, as for a single match
// (QLFontDescriptor.h), and the nearest of a family without such traits. When none matches, it is what
// fontconfig's rules put in place of the family (Liberation Serif for "Times New Roman"), or the default
// font.
PL_EXPORT QLFontRef QLFontCreateWithFontDescriptor(QLFontDescriptorRef descriptor, double size,
                                                   const DRAffineTransform* matrix);
PL_EXPORT QLFontRef QLFontCreateWithFontDescriptorAndOptions(QLFontDescriptorRef descriptor, double size,
                                                             const DRAffineTransform* matrix,
                                                             uint64_t options);
// By PostScript name ("DejaVuSans-Bold"), or else by full or family name. When there is no such font, as
// above.
PL_EXPORT QLFontRef QLFontCreateWithName(PLStringRef name, double size, const DRAffineTransform* matrix);
PL_EXPORT QLFontRef QLFontCreateWithNameAndOptions(PLStringRef name, double size,
                                                   const DRAffineTransform* matrix, uint64_t options);
// The attributes say how the font is used. They may be null. Without a graphics font, the default font.
PL_EXPORT QLFontRef QLFontCreateWithGraphicsFont(DRFontRef graphicsFont, double size,
                                                 const DRAffineTransform* matrix,
                                                 QLFontDescriptorRef attributes);
PL_EXPORT QLFontRef QLFontCreateWithFontToken(uint32_t token, double size, const DRAffineTransform* matrix,
                                              QLFontDescriptorRef attributes);  // null for unknown tokens
// The same font with other attributes. A size of 0 is that of the font.
PL_EXPORT QLFontRef QLFontCreateCopyWithAttributes(QLFontRef font, double size,
                                                   const DRAffineTransform* matrix,
                                                   QLFontDescriptorRef attributes);

// --- Fallback fonts, for the characters that a font lacks
// Each function returns the font itself when it has all characters, unless something else is said.

// For the first character of the range at least; the last-resort font when no font has it.
PL_EXPORT QLFontRef QLFontCreateForString(QLFontRef font, PLStringRef string, PLRange range);
PL_EXPORT QLFontRef QLFontCreateForStringWithLanguage(QLFontRef font, PLStringRef string, PLRange range,
                                                      PLStringRef language);
// With `covered`, another font for the first character, even when this one has it, and the length of the text
// up to the first character that the other lacks. Without, one for all characters. Null when there is none.
PL_EXPORT QLFontRef QLFontCreateForCharacters(QLFontRef font, const char16_t* characters, PLIndex count,
                                              PLIndex* covered);
PL_EXPORT QLFontRef QLFontCreateForCharactersWithLanguage(QLFontRef font, const char16_t* characters,
                                                          PLIndex count, PLStringRef language,
                                                          PLIndex* covered);
// The option is a QLFontFallbackOption in place of the font's own, or kQLFallbackOptionOfFont.
PL_EXPORT QLFontRef QLFontCreateForCharactersWithLanguageAndOption(QLFontRef font, const char16_t* characters,
                                                                   PLIndex count, PLStringRef language,
                                                                   int32_t option, PLIndex* covered);
// Always another font, for the first stretch of characters that one has.
PL_EXPORT QLFontRef QLFontCreateForCharacterRange(QLFontRef font, const char16_t* characters, PLIndex count,
                                                  PLRange* covered);
PL_EXPORT QLFontRef QLFontCreateEmojiFontForFont(QLFontRef font);

// Cascade lists: the descriptors of the fallback fonts, in the order in which they are tried. Without
// languages those for the user's. Some serve only a few characters: store descriptors by their attributes,
// not by name.
PL_EXPORT PLArrayRef QLFontCopyDefaultCascadeList();  // of the font for text that names none
PL_EXPORT PLArrayRef QLFontCopyDefaultCascadeListForLanguages(QLFontRef font, PLArrayRef languages);
// Null for fonts that are not of the user interface.
PL_EXPORT PLCharacterSetRef QLFontCopyCharacterSetOfDefaultCascadeListForSystemUIFonts(QLFontRef font);
// By generic family, such as "serif": names, and dictionaries that have a name for each language.
PL_EXPORT PLDictionaryRef _QLCopyDefaultFontFallbacksDictionary();
PL_EXPORT void _QLClearFontFallbacksCache();

// --- What a font is

PL_EXPORT PLTypeID QLFontGetTypeID();
PL_EXPORT QLFontRef _QLFontEnsureFontRef(PLTypeRef object);  // null for what is no font
PL_EXPORT double QLFontGetSize(QLFontRef font);
PL_EXPORT DRAffineTransform QLFontGetMatrix(QLFontRef font);
PL_EXPORT QLFontDescriptorRef QLFontCopyFontDescriptor(QLFontRef font);  // makes the same font again
PL_EXPORT PLTypeRef QLFontCopyAttribute(QLFontRef font, PLStringRef attribute);
PL_EXPORT uint32_t QLFontGetDescriptorOptions(QLFontRef font);  // QLFontMatchingOptions
PL_EXPORT uint32_t QLFontGetFontToken(QLFontRef font);  // a number for the installed font; 0 for others
// Any object that a program wants to keep with the font. It is not the caller's to release.
PL_EXPORT PLTypeRef QLFontGetClientObject(QLFontRef font);
PL_EXPORT void QLFontSetClientObject(QLFontRef font, PLTypeRef object);
// Forgets what the library keeps of the font's file, and for null of all fonts.
PL_EXPORT void QLFontRemoveFromCaches(QLFontRef font);

// --- The face behind a font

// Opened when it is first needed. The attributes are set to null: the graphics font says it all.
PL_EXPORT DRFontRef QLFontCopyGraphicsFont(QLFontRef font, QLFontDescriptorRef* attributes);
// For a spliced font (QLSplicedFont.h): the font of its primary component. Null for plain fonts.
PL_EXPORT QLFontRef QLFontCopyPhysicalFont(QLFontRef font);
// True for the last-resort font, which shows a box for each character.
PL_EXPORT bool QLFontIsTailguard(QLFontRef font);
PL_EXPORT bool QLFontIsKestrelColorEmoji(QLFontRef font);
// The name under which the colour emoji font is found, whatever the installed one is called.
PL_EXPORT PLStringRef _QLGetEmojiFontName(bool forUserInterface);
// A tag: 'TBFD' for a plain face, 'TIFD' for an instance of a variable one, 'TSFD' for a spliced font, and
// 'TCFD' or 'TTFD' for a component of that.
PL_EXPORT uint32_t _QLFontGetBaseFontType(QLFontRef font);

// --- Tables, as they stand in the font file. No options are defined: pass 0.

PL_EXPORT PLDataRef QLFontCopyTable(QLFontRef font, uint32_t tag, uint32_t options);
PL_EXPORT bool QLFontHasTable(QLFontRef font, uint32_t tag);
PL_EXPORT PLArrayRef QLFontCopyAvailableTables(QLFontRef font,
                                               uint32_t options);  // tags as numbers; null for none
// "amor" and perhaps "ltag": the font's OpenType substitutions as a morph table. Empty when that can't be
// done.
PL_EXPORT PLDictionaryRef QLFontCopyConvertedTables(QLFontRef font);

// --- Variations. A font of a variable face stands somewhere on each of the face's axes.

// An axis is a dictionary with these keys.
extern PL_EXPORT const PLStringRef kQLFontVariationAxisIdentifierKey;    // a number: its tag
extern PL_EXPORT const PLStringRef kQLFontVariationAxisMinimumValueKey;  // a number
extern PL_EXPORT const PLStringRef kQLFontVariationAxisMaximumValueKey;  // a number
extern PL_EXPORT const PLStringRef kQLFontVariationAxisDefaultValueKey;  // a number
extern PL_EXPORT const PLStringRef kQLFontVariationAxisNameKey;          // a string
extern PL_EXPORT const PLStringRef kQLFontVariationAxisHiddenKey;        // true: not to be shown to users

// Null for fonts without axes.
PL_EXPORT PLArrayRef QLFontCopyVariationAxes(QLFontRef font);  // with names in the user's language
PL_EXPORT PLArrayRef QLFontCopyVariationAxesInternal(QLFontRef font);
// Axis identifier to value. Axes at their default value are left out.
PL_EXPORT PLDictionaryRef QLFontCopyVariation(QLFontRef font);
PL_EXPORT bool QLFontHasDerivedOpticalSize(QLFontRef font);  // chosen by the library to suit the size

// --- Line metrics, in points

PL_EXPORT double QLFontGetAscent(QLFontRef font);
PL_EXPORT double QLFontGetDescent(QLFontRef font);        // positive
PL_EXPORT double QLFontGetLeading(QLFontRef font);        // the gap between lines
PL_EXPORT double QLFontGetDefaultAscent(QLFontRef font);  // with room for accents that the ascent lacks
PL_EXPORT double QLFontGetCapHeight(QLFontRef font);
PL_EXPORT double QLFontGetXHeight(QLFontRef font);
PL_EXPORT uint32_t QLFontGetUnitsPerEm(QLFontRef font);
PL_EXPORT DRRect QLFontGetBoundingBox(QLFontRef font);  // around any glyph
PL_EXPORT double QLFontGetMaximumAdvance(QLFontRef font);
PL_EXPORT double QLFontGetSlantAngle(QLFontRef font);  // in degrees, negative when it leans to the right
PL_EXPORT double QLFontGetUnderlinePosition(QLFontRef font);  // of the stroke's centre, negative below text
PL_EXPORT double QLFontGetUnderlineThickness(QLFontRef font);
// The tightest tracking that the 'trak' table allows; the lowest double for fonts without one.
PL_EXPORT double QLFontGetTrackingFloor(QLFontRef font);
PL_EXPORT bool QLFontIsVertical(QLFontRef font);
PL_EXPORT bool QLFontShouldAntiAlias(QLFontRef font);  // true for a few known fonts; drawing doesn't ask

// The sTypo and usWin metrics of the 'OS/2' table, for programs that lay out as others do. Outputs may be
// null; they stay as they are when the font has no such values.
PL_EXPORT bool QLFontGetTypographicMetrics(QLFontRef font, double* ascender, double* descender,
                                           double* lineGap, bool* useTypoMetrics);
PL_EXPORT bool QLFontGetClippingMetrics(QLFontRef font, double* ascent, double* descent);
// Room that the letters of tall scripts need around a line, beside its ascent and descent. A language counts
// only for fonts of the user interface, and only "ur-Aran".
PL_EXPORT bool QLFontGetLanguageAwareOutsets(QLFontRef font, double* left, double* top, double* right,
                                             double* bottom);
PL_EXPORT bool QLFontGetLanguageAwareOutsetsForLanguage(QLFontRef font, double* left, double* top,
                                                        double* right, double* bottom, PLStringRef language);
// Whether the font's lines are made higher for tall scripts. For null, whether the user's languages ask for
// it.
PL_EXPORT bool QLFontHasExuberatedLineHeight(QLFontRef font);
// What becomes of a line height of the system font under the user's languages.
PL_EXPORT double QLFontGetExuberatedLineHeightForLineHeight(double lineHeight);
// The characters that reach out of the system font's ordinary lines, and of those in a string the language
// that needs the highest lines; null when there are none in it.
PL_EXPORT PLCharacterSetRef QLFontCopySystemUIFontExcessiveLineHeightCharacterSet();
PL_EXPORT PLStringRef QLFontCopyTallestTextStyleLanguageForString(PLStringRef string);
// The metrics of the face in font units, by name.
PL_EXPORT PLDictionaryRef QLFontStrikeMetricsCreateDictionaryRepresentation(QLFontRef font);

// --- From characters to glyphs, by the 'cmap' table: without shaping and without fallback

// One glyph a UTF-16 unit: that of a surrogate pair stands at its first unit, with 0 at the second. A
// variation selector that the font knows changes the glyph before it, and gets 0xFFFF itself. Unmapped
// characters have glyph 0. True when all but variation selectors are mapped.
PL_EXPORT bool QLFontGetGlyphsForCharacters(QLFontRef font, const char16_t* characters, uint16_t* glyphs,
                                            PLIndex count);
PL_EXPORT bool QLFontGetGlyphsForLongCharacters(QLFontRef font, const char32_t* characters, uint16_t* glyphs,
                                                PLIndex count);
PL_EXPORT bool QLFontGetGlyphsForCharacterRange(QLFontRef font, uint16_t* glyphs, PLRange characters);
PL_EXPORT bool QLFontGetVerticalGlyphsForCharacters(QLFontRef font, const char16_t* characters,
                                                    uint16_t* glyphs, PLIndex count);
PL_EXPORT PLStringRef QLFontCopyStringForGlyph(QLFontRef font, uint16_t glyph);  // "" when there is none
PL_EXPORT PLCharacterSetRef QLFontCopyCharacterSet(QLFontRef font);
PL_EXPORT PLCharacterSetRef QLFontCopyLogicalCharacterSet(QLFontRef font);
// The font's legacy encoding as an encoding ID of 'cmap' platform 1, or kQLFontStringEncodingNone.
PL_EXPORT uint32_t QLFontGetStringEncoding(QLFontRef font);
PL_EXPORT PLCharacterSetRef _QLFontCopyPredefinedCharacterSet(PLStringRef name);
// Formatting characters that stay in laid-out text as glyphs. The set is not the caller's to release.
PL_EXPORT PLCharacterSetRef _QLGetVisibleFormatterCharacterSet();

// --- Glyph metrics, in points
// A style has bits of QLRenderingStyle. Where the caller gives no array, only the sum or the union of all is
// returned.

PL_EXPORT double QLFontGetAdvancesForGlyphs(QLFontRef font, QLFontOrientation orientation,
                                            const uint16_t* glyphs, DRSize* advances, PLIndex count);
PL_EXPORT double QLFontGetTransformedAdvancesForGlyphsAndStyle(QLFontRef font, QLFontOrientation orientation,
                                                               uint32_t style,
                                                               const DRAffineTransform* matrix,
                                                               const uint16_t* glyphs, DRSize* advances,
                                                               PLIndex count);
PL_EXPORT void QLFontGetUnsummedAdvancesForGlyphsAndStyle(QLFontRef font, QLFontOrientation orientation,
                                                          uint32_t style, const uint16_t* glyphs,
                                                          DRSize* advances, PLIndex count);
PL_EXPORT bool QLFontGetGlyphsAndAdvancesForCharacterRange(QLFontRef font, uint16_t* glyphs, DRSize* advances,
                                                           PLRange characters);
// 192 glyphs and advances, of U+0020 to U+007F and U+00A0 to U+00FF. They live as long as the font.
PL_EXPORT bool QLFontGetLatin1GlyphsAndAdvanceWidths(QLFontRef font, const uint16_t** glyphs,
                                                     const double** advances);
// From where the pen stands in vertical text to the glyph's origin.
PL_EXPORT void QLFontGetVerticalTranslationsForGlyphs(QLFontRef font, const uint16_t* glyphs,
                                                      DRSize* translations, PLIndex count);

PL_EXPORT DRRect QLFontGetBoundingRectsForGlyphs(QLFontRef font, QLFontOrientation orientation,
                                                 const uint16_t* glyphs, DRRect* rects, PLIndex count);
PL_EXPORT DRRect QLFontGetTransformedBoundingRectsForGlyphsAndStyle(
    QLFontRef font, QLFontOrientation orientation, uint32_t style, const DRAffineTransform* matrix,
    const uint16_t* glyphs, DRRect* rects, PLIndex count);
// The part of each glyph that should stand inside the margins; the rest may hang over. No options are
// defined: pass 0.
PL_EXPORT DRRect QLFontGetOpticalBoundsForGlyphs(QLFontRef font, const uint16_t* glyphs, DRRect* rects,
                                                 PLIndex count, uint64_t options);
// Between the components of a ligature. Writes as many as there is room for and returns how many there are.
PL_EXPORT PLIndex QLFontGetLigatureCaretPositions(QLFontRef font, uint16_t glyph, double* positions,
                                                  PLIndex maximum);

// --- Glyphs

PL_EXPORT PLIndex QLFontGetGlyphCount(QLFontRef font);
PL_EXPORT uint16_t QLFontGetGlyphWithName(QLFontRef font, PLStringRef name);  // 0 when there is none
PL_EXPORT PLStringRef QLFontCopyNameForGlyph(QLFontRef font, uint16_t glyph);
// The alternates of a glyph: from glyph number to an array of the features that substitute it.
PL_EXPORT PLDictionaryRef QLFontCopyVariantsOfGlyph(QLFontRef font, uint16_t glyph);

// --- Names

// Keys for QLFontCopyName, most of them for an entry of the 'name' table. All names are strings.
extern PL_EXPORT const PLStringRef kQLFontCopyrightNameKey;
extern PL_EXPORT const PLStringRef kQLFontFamilyNameKey;
extern PL_EXPORT const PLStringRef kQLFontSubFamilyNameKey;
extern PL_EXPORT const PLStringRef kQLFontStyleNameKey;  // the same
extern PL_EXPORT const PLStringRef kQLFontUniqueNameKey;
extern PL_EXPORT const PLStringRef kQLFontFullNameKey;
extern PL_EXPORT const PLStringRef kQLFontVersionNameKey;
extern PL_EXPORT const PLStringRef kQLFontPostScriptNameKey;
extern PL_EXPORT const PLStringRef kQLFontTrademarkNameKey;
extern PL_EXPORT const PLStringRef kQLFontManufacturerNameKey;
extern PL_EXPORT const PLStringRef kQLFontDesignerNameKey;
extern PL_EXPORT const PLStringRef kQLFontDescriptionNameKey;
extern PL_EXPORT const PLStringRef kQLFontVendorURLNameKey;
extern PL_EXPORT const PLStringRef kQLFontDesignerURLNameKey;
extern PL_EXPORT const PLStringRef kQLFontLicenseNameKey;
extern PL_EXPORT const PLStringRef kQLFontLicenseURLNameKey;
extern PL_EXPORT const PLStringRef kQLFontPreferredFamilyNameKey;
extern PL_EXPORT const PLStringRef kQLFontPreferredSubFamilyNameKey;
extern PL_EXPORT const PLStringRef kQLFontCompatibleFullNameKey;
extern PL_EXPORT const PLStringRef kQLFontSampleTextNameKey;
extern PL_EXPORT const PLStringRef kQLFontPostScriptCIDNameKey;
extern PL_EXPORT const PLStringRef kQLFontMarketingNameKey;
extern PL_EXPORT const PLStringRef kQLFontSyntheticNameKey;
extern PL_EXPORT const PLStringRef kQLFontSyntheticFamilyNameKey;

PL_EXPORT PLStringRef QLFontCopyPostScriptName(QLFontRef font);
PL_EXPORT PLStringRef QLFontCopyFamilyName(QLFontRef font);
PL_EXPORT PLStringRef QLFontCopyFullName(QLFontRef font);
PL_EXPORT PLStringRef QLFontCopyDisplayName(QLFontRef font);  // the full name in the user's language
PL_EXPORT PLStringRef QLFontCopyName(QLFontRef font, PLStringRef key);  // null when the font has no such name

// In the first of the languages that the font or the library has the name in, else in English. The language
// of the name is the caller's to release; null when it is not known.
PL_EXPORT PLStringRef QLFontCopyLocalizedName(QLFontRef font, PLStringRef key, PLStringRef* language);
PL_EXPORT PLStringRef QLFontCopyLocalizedNameWithLanguages(QLFontRef font, PLStringRef key,
                                                           PLArrayRef languages, PLStringRef* language);
// By its number in the font's 'name' table.
PL_EXPORT PLStringRef QLFontCopyLocalizedNameByIDWithLanguages(QLFontRef font, uint32_t nameID,
                                                               PLArrayRef languages, PLStringRef* language);
// The name of a feature, by the negative number that feature lists give it.
PL_EXPORT PLStringRef QLFontCopyOTName(QLFontRef font, int32_t code, uint32_t* entryIndex);

// --- Features: ligatures, small capitals, old-style figures and so on

// A feature is a dictionary with these keys. It has a type by number, or else a tag, and its selectors.
extern PL_EXPORT const PLStringRef kQLFontFeatureTypeIdentifierKey;  // a number
extern PL_EXPORT const PLStringRef kQLFontFeatureTypeNameKey;        // a string
extern PL_EXPORT const PLStringRef kQLFontFeatureTypeExclusiveKey;   // true: one selector is on at a time
extern PL_EXPORT const PLStringRef kQLFontFeatureTypeSelectorsKey;   // an array of dictionaries
extern PL_EXPORT const PLStringRef kQLFontFeatureSampleTextKey;      // a string
extern PL_EXPORT const PLStringRef kQLFontFeatureTooltipTextKey;     // a string
// A selector has a number, a tag with a value, or both.
extern PL_EXPORT const PLStringRef kQLFontFeatureSelectorIdentifierKey;  // a number
extern PL_EXPORT const PLStringRef kQLFontFeatureSelectorNameKey;        // a string
extern PL_EXPORT const PLStringRef kQLFontFeatureSelectorDefaultKey;     // true: on without a setting
extern PL_EXPORT const PLStringRef kQLFontFeatureSelectorSettingKey;     // not used by the library
extern PL_EXPORT const PLStringRef kQLFontOpenTypeFeatureTag;            // a string: "smcp"
// A number or a boolean: 0 is off, 1 on, and higher numbers choose among alternates.
extern PL_EXPORT const PLStringRef kQLFontOpenTypeFeatureValue;
// For frameworks that name features themselves: numbers in the font's 'name' table.
extern PL_EXPORT const PLStringRef kQLFontFeatureTypeNameIDKey;
extern PL_EXPORT const PLStringRef kQLFontFeatureSampleTextNameIDKey;
extern PL_EXPORT const PLStringRef kQLFontFeatureTooltipTextNameIDKey;
extern PL_EXPORT const PLStringRef kQLFontFeatureSelectorNameIDKey;

PL_EXPORT PLArrayRef QLFontCopyFeatures(QLFontRef font);  // null for none
// Those of the font's settings that change something; null for none. They are made by the attribute
// kQLFontFeatureSettingsAttribute: dictionaries of a type and a selector, or of a tag and a value.
PL_EXPORT PLArrayRef QLFontCopyFeatureSettings(QLFontRef font);
PL_EXPORT bool QLFontHasFeatureSettingWithTypeAndSelector(QLFontRef font, uint16_t type, uint16_t selector);

// What frameworks ask: features that have a type, and the table 'feat' that stands for the OpenType ones.
PL_EXPORT PLArrayRef QLFontCopyFeaturesInternal(QLFontRef font);  // null for none
PL_EXPORT PLDataRef QLFontCopyOTFontFeatureTable(QLFontRef font);
PL_EXPORT bool QLFontHasFeatureWithTypeAndSelector(QLFontRef font, uint16_t type, uint16_t selector);
// A bit for each glyph of the font that the feature can change. The setting has the keys above.
PL_EXPORT PLBitVectorRef QLFontCopyGlyphCoverageForFeature(QLFontRef font, PLDictionaryRef setting);

// --- Languages

PL_EXPORT PLArrayRef QLFontCopySupportedLanguages(QLFontRef font);
// Those for which the font has shaping rules of their own, such as OpenType language systems.
PL_EXPORT PLSetRef QLFontCopyShapingLanguages(QLFontRef font);
// Finds out beforehand which glyphs shaping can change; else the first text in the font waits for it.
PL_EXPORT void QLFontInitializeShapingGlyphs(QLFontRef font);
PL_EXPORT bool QLFontSupportsConnectedLanguage(QLFontRef font);  // one in a cursive script, such as Arabic

// --- Style

// Bits of QLFontSymbolicTraits. The physical ones are those of a spliced font's primary component.
PL_EXPORT uint32_t QLFontGetSymbolicTraits(QLFontRef font);
PL_EXPORT uint32_t QLFontGetPhysicalSymbolicTraits(QLFontRef font);
PL_EXPORT PLDictionaryRef QLFontCopyTraits(QLFontRef font);  // as kQLFontTraitsAttribute
PL_EXPORT double QLFontGetWeight(QLFontRef font);            // as kQLFontWeightBold
// The standard weight that takes the place of this one for users who have asked for bold text.
PL_EXPORT double QLFontGetAccessibilityBoldWeightOfWeight(double weight);
// Null for fonts that are not the interface's.
PL_EXPORT QLFontRef QLFontCreateCopyOfSystemUIFontWithGrade(QLFontRef font, int32_t grade);
// How to set a font beside the text style's font of attributes that ask for the secondary text scale: a
// dictionary of the attributes for the font and, where they are known, the baseline offset and the tracking.
// Null when the attributes don't ask for it or nothing is known of the two fonts.
PL_EXPORT PLDictionaryRef QLFontCopyTextScaleRecipeForStringAttributes(QLFontRef font,
                                                                       PLDictionaryRef attributes);
PL_EXPORT double QLFontGetWidth(QLFontRef font);  // as kQLFontWidthCondensed

// The member of the same family whose QLFontSymbolicTraits in the mask are as in `traits`, and otherwise as
// they were. A size of 0 is that of the font. Its matrix and feature settings are not taken over. Only fonts
// of the user interface can be made monospaced, and the class bits are ignored.
//
// Nothing is emboldened or slanted synthetically. Where the family has no such member, the result is its
// nearest one (a font of the user interface stays as it is), so ask QLFontGetSymbolicTraits what you
// got. Null only when no font of the family is installed or registered, and there is no weight axis to vary.
PL_EXPORT QLFontRef QLFontCreateCopyWithSymbolicTraits(QLFontRef font, double size,
                                                       const DRAffineTransform* matrix, uint32_t traits,
                                                       uint32_t mask);
// The font of another family that looks most like this one; null without such a family.
PL_EXPORT QLFontRef QLFontCreateCopyWithFamily(QLFontRef font, double size, const DRAffineTransform* matrix,
                                               PLStringRef family);
// As style sheets choose fonts: by a font's or family's name, and then the QLFontSymbolicTraits.
PL_EXPORT QLFontRef _QLFontCreateWithNameAndSymbolicTraits(PLStringRef name, uint32_t traits, double size);
}
