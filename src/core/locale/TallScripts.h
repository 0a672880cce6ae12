// Scripts so tall that lines need more room for them.
#pragma once

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLString.h"

// 0 for ordinary scripts, up to 4 for the tallest. The language code is that of the maximized identifier.
uint32_t GetExuberatedGroupForLanguage(const PLString* language, TPLRef<PLString>* languageCode = nullptr);

struct ExuberatedLanguage {
  uint32_t group = 0;
  TPLRef<PLString> language;  // the one that has the group; null when all scripts are ordinary
  bool prefersUrdu = false;   // Urdu stands before Arabic
};

// The tallest group among the languages; the earlier one of equals. With Urdu apart, it counts only where
// no Arabic stands before it, and last.
ExuberatedLanguage _LargestExuberatedGroupForLanguages(const PLArray* languages, bool isUrduApart);
ExuberatedLanguage _ExuberatedGroupForPreferredLanguages();

// For trying out how an interface stands tall scripts: the group of the language that the setting
// "KXTallLocalizedStrings" names.
uint32_t ExuberatedGroupForTallPseudolanguageIfEnabled();
bool CurrentLocaleIsExuberated();
