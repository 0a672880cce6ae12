// The keys of splice dictionaries. Such a dictionary describes a spliced font: one without a file of its own,
// put together of component fonts that each serve some characters or sizes.
#pragma once

#include <plinth/PLBase.h>

extern "C" {

// --- Of the font

// String: the PostScript name; with a leading "." the font is hidden.
extern PL_EXPORT const PLStringRef kFOFontNameKey;
extern PL_EXPORT const PLStringRef kFOFontVersionKey;     // string: "1.0"
extern PL_EXPORT const PLStringRef kFOFontNamesArrayKey;  // array of dictionaries with the next three keys
extern PL_EXPORT const PLStringRef kFOTypeKey;            // string: the decimal name ID of the 'name' table
extern PL_EXPORT const PLStringRef kFOStringKey;          // string: the name
extern PL_EXPORT const PLStringRef kFOLanguageKey;        // string: of a name, or that the font was made for
// Dictionary of strings: "ascender", "weightClass" ....
extern PL_EXPORT const PLStringRef kFOFontMetricsKey;
// Array of dictionaries; the first is the primary font.
extern PL_EXPORT const PLStringRef kFOComponentsKey;

// --- Of a component, beside the name of its font

extern PL_EXPORT const PLStringRef kFOUnicodeRangeKey;    // character set: all that it may serve
extern PL_EXPORT const PLStringRef kFOUnicodeCharSetKey;  // character set: the only ones that it maps
// Data, little-endian: a 64-bit count, then by ascending code point 32 bits of it, 16 of its glyph and 16
// unused.
extern PL_EXPORT const PLStringRef kFOcmapOverrideKey;
// Dictionary: glyph to advance in font units, both numbers.
extern PL_EXPORT const PLStringRef kFOGlyphHAdvancesOverrideKey;
extern PL_EXPORT const PLStringRef kFOGlyphHAdvancesPerAltFontKey;  // string: the font whose advances it has
extern PL_EXPORT const PLStringRef kFOMatrixKey;  // array of six numbers: a, b, c, d, tx, ty
}
