// Normalizing and matching language identifiers, and the user's preferred languages.
#pragma once

#include <quillet/QLLanguage.h>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLString.h"

// What a language identifier is wanted for decides how short it gets.
enum class LanguageIdentifierNormalizationUsage : uint32_t {
  Fonts = 0,           // to choose fonts and their fallbacks: one name for all that is drawn alike
  LocalizedNames = 1,  // for names and lists of languages
  Collections = 2,     // for the font collections of a locale
  ChineseLangSys = 3,  // for the language systems of Chinese
};

TPLRef<PLString> LanguageIdentifierByNormalizing(const PLString* identifier,
                                                 LanguageIdentifierNormalizationUsage usage);
TPLRef<PLString> MaximizedLocaleIdentifier(const PLString* identifier);  // "th" gives "th_Thai_TH"

// "zh-Hant" and "zh-Hant-TW" match, "en" and "eng" don't.
bool CanonicalLocaleIdentifiersMatch(const PLString* a, const PLString* b);

TPLRef<PLString> CopyPreferredLanguage();  // null when the user has never named one
TPLRef<PLString> CreateNormalizedPreferredLanguage(LanguageIdentifierNormalizationUsage usage);
TPLRef<PLString> CopyPreferredLanguageCode();
TPLRef<PLString> LanguageNormalizedForPresetFallbacks(
    const PLString* identifier);  // null: the preferred language

TPLRef<PLArray> CopyPreferredAndSystemLanguages();
TPLRef<PLArray> CreateNormalizedLanguages(const PLArray* languages);  // for localized names
TPLRef<PLArray> CreateCanonicalLanguages(const PLArray* languages);
// Those of the ordering first; each language once.
TPLRef<PLArray> CreateArrayOfNormalizedLanguagesWithOrder(const PLArray* languages, const PLArray* ordering,
                                                          LanguageIdentifierNormalizationUsage usage);

// The languages that have fallback fonts of their own, in their fixed order.
const PLArray* GetOrderedLanguages();
// Those among the given languages, and then among the preferred ones.
TPLRef<PLArray> CreateWantedLanguages(const PLArray* languages);
// All of them, led by those.
TPLRef<PLArray> CreateOrderedLanguages(const PLArray* languages);

QLCompositionLanguage CompositionLanguageWithPreferences(const PLArray* languages);
