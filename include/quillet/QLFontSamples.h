// The few characters by which a font picker shows what a font looks like.
#pragma once

#include <quillet/QLFont.h>
#include <quillet/QLLanguage.h>

extern "C" {

// Letters of a language that the font was made for, else its symbols; empty when it has nothing to show.
PL_EXPORT PLStringRef QLFontCopySampleString(QLFontRef font, QLFontSampleString kind);
// These languages are preferred to the user's. `language`, which may be null, gets the one that the sample
// stands for, or an empty string; the caller releases it.
PL_EXPORT PLStringRef QLFontCopySampleStringWithLanguages(QLFontRef font, QLFontSampleString kind,
                                                          PLArrayRef languages, PLStringRef* language);
// An array of lines, each an array with a string for each grapheme cluster.
PL_EXPORT PLArrayRef QLFontCopySampleLettersWithLanguages(QLFontRef font, QLFontSampleString kind,
                                                          PLArrayRef languages, PLStringRef* language);
}
