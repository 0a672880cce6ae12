// The few letters that show what a font or a language looks like.
#pragma once

#include <string>
#include <vector>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLString.h"

// Lines of letters. A letter is a grapheme cluster.
using SampleLine = std::vector<std::u16string>;
using SampleLetters = std::vector<SampleLine>;  // without lines: no sample

SampleLetters CreateLettersFromString(const PLString* text);
TPLRef<PLString> CreateStringWithLetters(const SampleLetters& letters);  // lines end with a line feed
TPLRef<PLArray> CreateArrayWithLetters(const SampleLetters& letters);    // an array of strings for each line

size_t GetCountOfLetters(const SampleLetters& letters);
char32_t GetFirstCharacter(std::u16string_view text);  // 0xFFFFFFFF when there is none

SampleLetters LinesByWrapping(
    const SampleLetters& letters);  // two shorter lines for each, four for a long one

bool IsCovered(std::u16string_view text, const PLCharacterSet* characters);  // null covers everything
// The letters that the characters suffice for.
SampleLetters LettersSpanningCharacterSet(const SampleLetters& letters, const PLCharacterSet* characters);
// The same, when they are more than half; else none.
SampleLetters SampleLettersSpanningCharacterSet(const SampleLetters& letters,
                                                const PLCharacterSet* characters);

// "1234567890" as the language writes it. Null, or Western digits, when its digits are not known.
TPLRef<PLString> DigitsStringForLanguage(const PLString* language);
SampleLine DigitsForLanguage(const PLString* language);
// Those of the digits that the characters have; no line when there are none.
void AppendDigitLine(SampleLetters& letters, SampleLine digits, const PLCharacterSet* characters);
