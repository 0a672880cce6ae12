// Fonts: a face at a size.
#pragma once

#include <plinth/PLBase.h>
#include <quillet/QLFontDescriptor.h>
#include <tracery/DRGeometry.h>

using QLFontRef = const struct __QLFont*;
using DRFontRef = const struct DRFont*;

extern "C" {
// --- The face behind a font

// Opened when it is first needed. The attributes are set to null: the graphics font says it all.
PL_EXPORT DRFontRef QLFontCopyGraphicsFont(QLFontRef font, QLFontDescriptorRef* attributes);
// For a font that is put together of several: the one that it takes most characters from.
PL_EXPORT QLFontRef QLFontCopyPhysicalFont(QLFontRef font);
PL_EXPORT bool QLFontIsTailguard(
    QLFontRef font);  // the font of last resort, which shows a box for each character
PL_EXPORT bool QLFontIsKestrelColorEmoji(QLFontRef font);
// The name under which the colour emoji font is found, whatever the installed one is called.
PL_EXPORT PLStringRef _QLGetEmojiFontName(bool forUserInterface);
PL_EXPORT uint32_t _QLFontGetBaseFontType(QLFontRef font);  // 'TBFD' for a plain face, 'TIFD' for an instance

// --- Tables, as they stand in the font file

PL_EXPORT PLDataRef QLFontCopyTable(QLFontRef font, uint32_t tag, uint32_t options);
PL_EXPORT bool QLFontHasTable(QLFontRef font, uint32_t tag);
PL_EXPORT PLArrayRef QLFontCopyAvailableTables(QLFontRef font,
                                               uint32_t options);  // tags as numbers; null for none
// "amor" and perhaps "ltag": the font's OpenType substitutions as a morph table. Empty when that can't be
// done.
PL_EXPORT PLDictionaryRef QLFontCopyConvertedTables(QLFontRef font);

// --- Variations. A font of a variable face stands somewhere on each of the face's axes.

// An axis is a dictionary with these keys; its identifier is its tag ('wght') as a number.
extern PL_EXPORT const PLStringRef kQLFontVariationAxisIdentifierKey;
extern PL_EXPORT const PLStringRef kQLFontVariationAxisMinimumValueKey;
extern PL_EXPORT const PLStringRef kQLFontVariationAxisMaximumValueKey;
extern PL_EXPORT const PLStringRef kQLFontVariationAxisDefaultValueKey;
extern PL_EXPORT const PLStringRef kQLFontVariationAxisNameKey;
extern PL_EXPORT const PLStringRef kQLFontVariationAxisHiddenKey;  // true for axes that users are not shown

// Null for fonts without axes.
PL_EXPORT PLArrayRef QLFontCopyVariationAxes(QLFontRef font);  // with names in the user's language
PL_EXPORT PLArrayRef QLFontCopyVariationAxesInternal(QLFontRef font);
// Axis identifier to value. Axes at their default value are left out.
PL_EXPORT PLDictionaryRef QLFontCopyVariation(QLFontRef font);
PL_EXPORT bool QLFontHasDerivedOpticalSize(QLFontRef font);  // chosen by the library to suit the size

// --- Glyphs

// The glyphs that can stand for the glyph, each with the list of features that lead to it.
PL_EXPORT PLDictionaryRef QLFontCopyVariantsOfGlyph(QLFontRef font, uint16_t glyph);

// --- Names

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
}
