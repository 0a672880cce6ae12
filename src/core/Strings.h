// Queries of strings, and conversions to other strings, numbers and tags.
#pragma once

#include <unicode/uset.h>

#include <algorithm>
#include <functional>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/PLUnicode.h"

int StringCompare(const PLString* a, const PLString* b);  // by the rules of the locale; null comes first

// "ab" gives 'ab  '; 0 for null, for no characters and for more than four.
uint32_t FourCharCodeFromString(const PLString* string);
TPLRef<PLString> StringFromFourCharCode(uint32_t code);  // always four characters

TPLRef<PLString> CopyLowercasedString(const PLString* string);
TPLRef<PLString> CreateStringWithLongCharacter(char32_t character);
// Of a text that is a number from end to end: "12" an integer, "1.5" a double; otherwise null.
TPLRef<PLNumber> CreateNumberFromString(const PLString* string);
TPLRef<PLString> ArrayComponentsJoinedByString(const PLArray* strings, const PLString* separator);

// The ranges of an ICU set, ends exclusive, and its strings. False when there was nothing to pass on.
bool IterateItems(const USet* set, UErrorCode* status,
                  const std::function<void(char32_t first, char32_t end)>& range,
                  const std::function<void(const PLString*)>& string);
bool IterateItemRanges(const USet* set, UErrorCode* status,
                       const std::function<void(char32_t first, char32_t end)>& range);
