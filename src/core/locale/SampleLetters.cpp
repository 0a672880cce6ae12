/*
 * Splits sample text into lines of letters, filters and rewraps them, and makes rows of digits. A
 * letter is a composed character cluster that may hold several code points, so coverage is judged
 * for the whole letter and lengths are counted in letters. The filtering and wrapping functions
 * return new SampleLetters and leave their input alone, so they can be chained before the letters
 * are turned back into a string or arrays.
 */
#include "core/locale/SampleLetters.h"

#include <unicode/unumsys.h>

#include <algorithm>

#include "core/locale/LocaleData.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLText.h"
#include "platform/plinth/PLUnicode.h"

namespace {

TPLRef<PLString> CopyNumberingSystemForLanguage(const PLString* language) {
  if (language) {
    // ICU's data say Western digits for these, or do so in some versions.
    if (language->view() == u"ar") return PLShare(PLSTR("arab"));
    if (language->view() == u"ur") return PLShare(PLSTR("arabext"));
    if (auto system = PLLocaleCopyNumberingSystemForLocaleIdentifier(language)) return system;
  }
  // Reached without a language, or when its numbering system isn't known: the user's preferred
  // language decides.
  return CopyPreferredNumberingSystem();
}

// The digits from zero up; empty for systems that don't write numbers digit by digit.
std::u16string DigitsOfNumberingSystem(const PLString* name) {
  UErrorCode status = U_ZERO_ERROR;
  UNumberingSystem* system = unumsys_openByName(PLStringASCIIPrefix(name).c_str(), &status);
  char16_t digits[32];
  int32_t length = 0;
  // An algorithmic system, such as Roman numerals, is described by rules and not by digits, so its
  // description is not read.
  if (U_SUCCESS(status) && !unumsys_isAlgorithmic(system)) {
    length = unumsys_getDescription(system, digits, std::size(digits), &status);
  }
  unumsys_close(system);
  return U_SUCCESS(status) ? std::u16string(digits, size_t(length)) : std::u16string();
}

}  // namespace

SampleLetters CreateLettersFromString(const PLString* text) {
  SampleLetters letters;
  const auto parts = PLStringSplit(text, u"\n");
  for (PLTypeRef part : *parts) {
    const auto* line = PLCast<PLString>(part);
    // Added before the letters are read, so an empty line keeps its place and
    // CreateStringWithLetters can restore the line break.
    letters.emplace_back();
    for (PLIndex i = 0; i < line->length();) {
      // An "e" followed by a combining accent stays one letter.
      const PLRange letter =
          PLStringGetRangeOfCharacterClusterAtIndex(line, i, PLStringCharacterClusterType::ComposedCharacter);
      letters.back().emplace_back(line->view(letter));
      i = letter.end();
    }
  }
  return letters;
}

TPLRef<PLString> CreateStringWithLetters(const SampleLetters& letters) {
  PLMutableString text;
  for (const SampleLine& line : letters) {
    // Compares addresses, not contents, so a later line equal to the first still gets its break.
    if (&line != &letters.front()) text.append(u"\n");
    for (const std::u16string& letter : line) text.append(letter);
  }
  return PLString::Make(text.view());
}

TPLRef<PLArray> CreateArrayWithLetters(const SampleLetters& letters) {
  PLMutableArray lines;
  for (const SampleLine& line : letters) {
    PLMutableArray strings;
    for (const std::u16string& letter : line) strings.append(PLString::Make(letter));
    lines.append(PLTypeRef(PLArrayImmutableCopy(&strings)));
  }
  return PLArrayImmutableCopy(&lines);
}

size_t GetCountOfLetters(const SampleLetters& letters) {
  size_t count = 0;
  for (const SampleLine& line : letters) count += line.size();
  return count;
}

char32_t GetFirstCharacter(std::u16string_view text) {
  size_t index = 0;
  // The value for empty text lies above every code point, so it can't be mistaken for a character.
  return text.empty() ? 0xFFFFFFFF : PLNextCodePoint(text, index);
}

SampleLetters LinesByWrapping(const SampleLetters& letters) {
  SampleLetters wrapped;
  for (const SampleLine& line : letters) {
    // The odd letter goes to the first half: 5 letters become 3 and 2. A single letter gives 1 and
    // 0, and the 0 adds no line.
    const size_t first = (line.size() + 1) / 2, second = line.size() / 2;
    auto letter = line.begin();
    const auto take = [&](size_t count) {
      if (count > 0 || letter == line.begin()) wrapped.emplace_back(letter, letter + PLIndex(count));
      letter += PLIndex(count);
    };
    if (line.size() <= 40) {
      take(first);
      take(second);
    } else {
      // Longer lines are cut into quarters: 41 letters are halved into 21 and 20, then become 11,
      // 10, 10 and 10.
      for (size_t count : {(first + 1) / 2, first / 2, second - second / 2, second / 2}) take(count);
    }
  }
  return wrapped;
}

// One missing code point rules out the whole text. Without a character set everything counts as
// covered.
bool IsCovered(std::u16string_view text, const PLCharacterSet* characters) {
  for (size_t i = 0; characters && i < text.size();) {
    if (!characters->contains(PLNextCodePoint(text, i))) return false;
  }
  return true;
}

SampleLetters LettersSpanningCharacterSet(const SampleLetters& letters, const PLCharacterSet* characters) {
  SampleLetters covered;
  for (const SampleLine& line : letters) {
    SampleLine kept;
    std::ranges::copy_if(line, std::back_inserter(kept),
                         [&](const std::u16string& letter) { return IsCovered(letter, characters); });
    // Lines of which nothing is left are dropped, so the result can have fewer lines than the
    // input.
    if (!kept.empty()) covered.push_back(std::move(kept));
  }
  return covered;
}

SampleLetters SampleLettersSpanningCharacterSet(const SampleLetters& letters,
                                                const PLCharacterSet* characters) {
  SampleLetters covered = LettersSpanningCharacterSet(letters, characters);
  // More than half must be covered, with the half rounded down: 3 of 5 letters are enough, 5 of 10
  // are not. Otherwise the result is empty, not partial.
  return GetCountOfLetters(covered) > GetCountOfLetters(letters) / 2 ? covered : SampleLetters();
}

TPLRef<PLString> DigitsStringForLanguage(const PLString* language) {
  const auto system = CopyNumberingSystemForLanguage(language);
  if (!system) return nullptr;
  const std::u16string digits = DigitsOfNumberingSystem(system);
  if (digits.empty()) return nullptr;
  // Zero is written last, as on a keyboard.
  const size_t zero = digits.size() / 10;
  return PLString::Make(digits.substr(zero) + digits.substr(0, zero));
}

SampleLine DigitsForLanguage(const PLString* language) {
  const auto digits = DigitsStringForLanguage(language);
  const std::u16string_view text = digits ? digits->view() : u"1234567890";
  SampleLine line;
  // Steps by code points, so a digit made of a surrogate pair isn't cut in two.
  for (size_t i = 0; i < text.size();) {
    const size_t start = i;
    PLNextCodePoint(text, i);
    line.emplace_back(text.substr(start, i - start));
  }
  return line;
}

// Unlike in IsCovered, the character set must not be null. The digits come by value, so erasing
// doesn't touch the caller's line, and nothing is appended when none are left.
void AppendDigitLine(SampleLetters& letters, SampleLine digits, const PLCharacterSet* characters) {
  std::erase_if(digits,
                [&](const std::u16string& digit) { return !characters->contains(GetFirstCharacter(digit)); });
  if (!digits.empty()) letters.push_back(std::move(digits));
}
