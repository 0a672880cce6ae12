// The fonts of the user interface, and the generic font families of CSS.
#pragma once

#include <quillet/QLFont.h>
#include <quillet/QLUIFontType.h>

extern "C" {
// --- By type
// Null for unknown types. A size of 0 is the type's own, and a null language the user's.

PL_EXPORT QLFontRef QLFontCreateUIFontForLanguage(QLFontUIFontType type, double size, PLStringRef language);
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateForUIType(QLFontUIFontType type, double size,
                                                              PLStringRef language);
PL_EXPORT QLFontUIFontType
QLFontGetUIFontType(QLFontRef font);  // that of the font's text style, or kQLUIFontNone
PL_EXPORT bool QLFontIsSystemUIFont(QLFontRef font);
PL_EXPORT PLStringRef QLFontGetUIFontDesign(QLFontRef font);  // a value of kQLFontUIFontDesignTrait, or null
// The name of the system font at the standard weight that is not heavier than this one.
PL_EXPORT PLStringRef QLFontDescriptorCopyNameForSystemFontOfWeight(double weight);

// --- Metrics of the system font, without making one

PL_EXPORT double QLFontGetAscentForSystemFontOfSize(double size);
PL_EXPORT double QLFontGetDescentForSystemFontOfSize(double size);  // positive
PL_EXPORT double QLFontGetCapHeightForSystemFontOfSize(double size);

// --- Generic families

// The family's font for text in the language, which may be null. The first five families follow the user's
// configuration of fontconfig. Null for unknown families, and for "emoji" and "fangsong" without such a font.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateForCSSFamily(PLStringRef family, PLStringRef language);

extern PL_EXPORT const PLStringRef kQLFontCSSFamilySerif;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilySansSerif;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilyMonospace;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilyCursive;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilyFantasy;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilyEmoji;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilyFangSong;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilySystemUI;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilySerifUI;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilyMonospaceUI;
extern PL_EXPORT const PLStringRef kQLFontCSSFamilyRoundedUI;

// --- Names for documents and other programs, which must not see the hidden names of system fonts

// With `visible`, a public name that leads to the same font again, as long as the fonts of the interface are
// visible (QLFontManager.h); else the name of an ordinary font that looks like it. Null when there is none.
// Other fonts give their PostScript name.
PL_EXPORT PLStringRef QLFontCopyExternalFontName(QLFontRef font, bool visible);
PL_EXPORT bool QLFontIsExternalFontName(PLStringRef name);
}
