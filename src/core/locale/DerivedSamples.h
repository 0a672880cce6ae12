// Sample letters worked out from ICU's data, for languages and fonts that no sample text was written for.
#pragma once

#include <quillet/QLLanguage.h>
#include <unicode/uset.h>

#include "core/locale/SampleLetters.h"

// What samples are wanted for: strings have shorter lines than lists of letters.
enum class SampleForm { Letters, String };

SampleLetters SampleLettersForLanguage(SampleForm form, QLFontSampleString kind,
                                       const PLCharacterSet* characters, const PLString* language);
// From the letters of a set; when it has none, from its numbers and symbols. The language, which may be
// null, gives the order and the digits.
SampleLetters SampleLettersFromUSet(SampleForm form, QLFontSampleString kind,
                                    const PLCharacterSet* characters, const USet* set,
                                    const PLString* language);
