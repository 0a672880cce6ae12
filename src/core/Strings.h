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

inline bool StringEqual(const PLString* a, const PLString* b) { return PLEqual(a, b); }
int StringCompare(const PLString* a, const PLString* b);  // by the rules of the locale; null comes first

// The ranges before and after the first "="; false when there is none.
bool SplitStringAtSeparator(const PLString* string, PLRange& before, PLRange& after);
// "ab" gives 'ab  '; 0 for null, for no characters and for more than four.
uint32_t FourCharCodeFromString(const PLString* string);
TPLRef<PLString> StringFromFourCharCode(uint32_t code);  // always four characters

TPLRef<PLString> CopyLowercasedString(const PLString* string);
TPLRef<PLString> CreateStringWithLongCharacter(char32_t character);
// Of a text that is a number from end to end: "12" an integer, "1.5" a double; otherwise null.
TPLRef<PLNumber> CreateNumberFromString(const PLString* string);
TPLRef<PLString> ArrayComponentsJoinedByString(const PLArray* strings, const PLString* separator);

// Calls the function (PLRange, char32_t, bool& stop) for each character, a surrogate pair being one.
template <class Function>
void EnumerateCharactersInRange(const PLString* string, PLRange range, const Function& function) {
  const std::u16string_view units =
      string->view().substr(0, size_t(std::clamp(range.end(), 0L, string->length())));
  bool stop = false;
  for (size_t index = size_t(std::max(range.location, 0L)); index < units.size() && !stop;) {
    const size_t start = index;
    const char32_t character = PLNextCodePoint(units, index);
    function(PLRange{PLIndex(start), PLIndex(index - start)}, character, stop);
  }
}

// The first characters in the range that are in the set, as many as follow each other.
PLRange RangeOfCharactersFromSet(const PLString* string, const PLCharacterSet* set, PLRange range,
                                 uint32_t options);

// The string itself when nothing is deleted. The test gets ranges in the text as shortened so far.
TPLRef<PLString> CreateStringByDeletingLongCharactersPassingTest(
    const PLString* string, const std::function<bool(PLRange, char32_t)>& test);

// The ranges of an ICU set, ends exclusive, and its strings. False when there was nothing to pass on.
bool IterateItems(const USet* set, UErrorCode* status,
                  const std::function<void(char32_t first, char32_t end)>& range,
                  const std::function<void(const PLString*)>& string);
bool IterateItemRanges(const USet* set, UErrorCode* status,
                       const std::function<void(char32_t first, char32_t end)>& range);
