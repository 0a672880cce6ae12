// Languages: how the library names them, and its own texts in them.
#pragma once

#include <plinth/PLBase.h>
#include <plinth/PLBundle.h>

// Whose rules place the punctuation of Chinese and Japanese.
enum class QLCompositionLanguage : uint8_t {
  Unset = 0,
  Off = 1,
  Japanese = 2,
  SimplifiedChinese = 3,
  TraditionalChinese = 4,
};

// How much a sample of a font or a language shows: its alphabet, two letters ("Aa") or one.
enum class QLFontSampleString : uint32_t { Long = 0, Short = 1, VeryShort = 2 };

extern "C" {
// The short form that the names of fonts and families are translated under: "sr-Latn-RS" gives "sr-Latn".
PL_EXPORT PLStringRef QLCopyLanguageIdentifierNormalizedForLocalizedNames(PLStringRef language);

// Whether the script of the language is so tall that its lines need more room than others.
PL_EXPORT bool QLIsExuberatedLanguage(PLStringRef language);

// A text that shows the letters of the language; empty when the library has none.
PL_EXPORT PLStringRef QLCopySampleStringForLanguage(PLStringRef language, QLFontSampleString kind);
PL_EXPORT PLStringRef QLFontCopySampleStringForLanguage(PLStringRef language, QLFontSampleString kind);

// Where the library finds its own texts translated. Set it before any of them is asked for; null goes back
// to the library's own bundle.
PL_EXPORT PLBundleRef _QLGetFrameworkBundleForLocalization();
PL_EXPORT void _QLSetFrameworkBundleForLocalization(PLBundleRef bundle);
}
