/*
 * Works out sample letters from ICU's data. For a language, the shorter kinds first try the sample
 * character of its script; failing that, and for long samples, the index letters of its locale
 * make up a set. SampleLettersFromUSet sorts such a set into capitals, small letters and digits,
 * puts the letters in the language's order and builds the lines. A set without usable letters is
 * searched for numbers and symbols instead. An empty result means that nothing was found.
 */
#include "core/locale/DerivedSamples.h"

#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/ulocdata.h>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <set>

#include "core/Strings.h"
#include "core/locale/Languages.h"
#include "core/locale/Scripts.h"
#include "platform/plinth/PLText.h"

namespace {

using USetOwner = std::unique_ptr<USet, decltype(&uset_close)>;

constexpr size_t kEnoughLetters = 80;  // of a script without small letters

// The character that Unicode's own samples show for the script, and its small form.
SampleLetters SampleOfScript(QLFontSampleString kind, const PLString* language) {
  const int32_t script = ScriptCodeForLanguage(language);
  if (script < 0) return {};
  // Room for one character of two units and a terminator. A longer sample makes ICU report an
  // overflow, which ends in an empty answer.
  char16_t units[3];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = uscript_getSampleString(UScriptCode(script), units, std::size(units), &status);
  if (U_FAILURE(status) || length == 0) return {};
  SampleLine line = {std::u16string(units, size_t(length))};
  // An index by VeryShort gets one character only, so the small form is for Short, and only where
  // it differs from the first.
  if (kind == QLFontSampleString::Short && uscript_isCased(UScriptCode(script))) {
    const auto small = PLStringLowercase(PLString::Make(line[0]), nullptr);
    if (small->view() != line[0]) line.emplace_back(small->view());
  }
  return {line};
}

// The letters under which an index in the language has its entries; for a script's code ("Ital") all its
// characters.
USetOwner OpenIndexLetters(const std::string& language) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<ULocaleData, decltype(&ulocdata_close)> data(ulocdata_open(language.c_str(), &status),
                                                                     ulocdata_close);
  if (U_FAILURE(status)) return {nullptr, uset_close};
  // Only this status tells whether the data are the language's own: the next call overwrites it.
  if (status != U_USING_DEFAULT_WARNING) {
    return {ulocdata_getExemplarSet(data.get(), nullptr, 0, ULOCDATA_ES_INDEX, &status), uset_close};
  }
  // ICU fell back to its root data, whose letters say nothing about this language. Four characters
  // with a capital in front are taken for a script: "Ital" becomes [:script=Ital:], while "de"
  // gives null.
  if (language.size() != 4 || language[0] < 'A' || language[0] > 'Z') return {nullptr, uset_close};
  const std::string pattern = "[:script=" + language + ":]";
  status = U_ZERO_ERROR;
  return {uset_openPattern(std::u16string(pattern.begin(), pattern.end()).c_str(), int32_t(pattern.size()),
                           &status),
          uset_close};
}

// The letters of a set, capitals and small ones apart, and its digits by their value.
struct SortedLetters {
  std::set<std::u16string> letters, smallLetters;
  std::map<double, std::u16string> digits;

  // A single small letter keeps this false, so scripts with case are read to their end. A script
  // without case stops at 80 letters, which spares a walk through tens of thousands of characters;
  // digits that come later in the set are then not collected either.
  bool isFull() const { return letters.size() >= kEnoughLetters && smallLetters.empty(); }

  // The first character decides the group, but the whole item is stored, so an index entry of
  // several characters stays together.
  void Add(const PLString* item, const PLCharacterSet* characters, const PLString* language) {
    const char32_t first = GetFirstCharacter(item->view());
    switch (u_charType(UChar32(first))) {
      case U_DECIMAL_DIGIT_NUMBER:
        // The first digit of a value stays; emplace drops a later one with the same value.
        digits.emplace(u_getNumericValue(UChar32(first)), item->view());
        break;
      case U_OTHER_LETTER:
        letters.emplace(item->view());
        break;
      case U_UPPERCASE_LETTER:
      case U_LOWERCASE_LETTER: {
        const auto capital = PLStringCapitalize(item, language);
        // An item of either case offers both its forms, and each is tested on its own: "b" can
        // give B and b, or just one of them.
        if (IsCovered(capital->view(), characters)) letters.emplace(capital->view());
        const auto small = PLStringLowercase(item, language);
        // When changing the case has no effect, the same text would stand in both sets; it stays
        // with the letters only.
        if (!letters.contains(std::u16string(small->view())) && IsCovered(small->view(), characters)) {
          smallLetters.emplace(small->view());
        }
        break;
      }
      default:
        break;
    }
  }
};

SortedLetters SortLetters(const USet* set, const PLCharacterSet* characters, const PLString* language) {
  SortedLetters sorted;
  UErrorCode status = U_ZERO_ERROR;
  IterateItems(
      set, &status,
      [&](char32_t first, char32_t end) {
        // The range ends before end. Asking isFull for each character lets even one huge range
        // stop early.
        for (char32_t character = first; character < end && !sorted.isFull(); ++character) {
          sorted.Add(CreateStringWithLongCharacter(character), characters, language);
        }
      },
      [&](const PLString* string) {
        if (!sorted.isFull()) sorted.Add(string, characters, language);
      });
  return sorted;
}

SampleLine InAlphabeticalOrder(const std::set<std::u16string>& letters, const PLString* language) {
  // The set comes in the order of code units, which is also the answer when no collator can be
  // opened.
  SampleLine line(letters.begin(), letters.end());
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<UCollator, decltype(&ucol_close)> collator(
      ucol_open(PLStringASCIIPrefix(language ? language : CopyPreferredLanguage().get()).c_str(), &status),
      ucol_close);
  if (U_FAILURE(status)) return line;
  // Strings that the collator holds equal keep their order from the set, so the result doesn't
  // vary.
  std::ranges::stable_sort(line, [&](const std::u16string& a, const std::u16string& b) {
    return ucol_strcoll(collator.get(), a.data(), int32_t(a.size()), b.data(), int32_t(b.size())) ==
           UCOL_LESS;
  });
  return line;
}

// From one up, with zero at the end.
SampleLine DigitsFromOne(const std::map<double, std::u16string>& digits) {
  SampleLine line;
  for (const auto& [value, digit] : digits) line.push_back(digit);
  const auto one = std::ranges::find_if(digits, [](const auto& digit) { return digit.first > 0; });
  // The map yields 0, 1, 2 up to 9; rotating to the first value above zero gives 1 to 9, then 0.
  // When zero is the only digit, nothing moves.
  if (one != digits.end())
    std::rotate(line.begin(), line.begin() + std::distance(digits.begin(), one), line.end());
  return line;
}

// Narrower than Unicode's private use areas: U+F800 to U+F8FF, for instance, don't pass and so are
// skipped by the last pass below as well.
bool IsPrivate(UChar32 c) {
  return (c >= 0xE000 && c <= 0xF7FF) || (c >= 0xF0000 && c <= 0x10FBFF) || c >= 0x10FFFE;
}

// The first characters of the set that show anything: numbers, better not zero, then symbols, then others.
SampleLetters NumbersAndSymbols(QLFontSampleString kind, const USet* set) {
  static constexpr uint32_t kNumbers = U_GC_N_MASK, kSymbols = U_GC_S_MASK;
  static constexpr uint32_t kBlank =
      U_GC_CN_MASK | U_GC_N_MASK | U_GC_Z_MASK | U_GC_CC_MASK | U_GC_CF_MASK | U_GC_CO_MASK | U_GC_CS_MASK;
  // Each pass walks the whole set before the next begins. From "+", "0" and "5" with two wanted,
  // the first pass takes 5 and the second 0, so the symbol is never reached.
  static constexpr bool (*kPasses[])(UChar32) = {
      [](UChar32 c) { return (U_GET_GC_MASK(c) & kNumbers) && u_getNumericValue(c) != 0; },
      [](UChar32 c) { return (U_GET_GC_MASK(c) & kNumbers) != 0; },
      [](UChar32 c) { return (U_GET_GC_MASK(c) & kSymbols) && !IsPrivate(c); },
      [](UChar32 c) { return !(U_GET_GC_MASK(c) & kBlank) || IsPrivate(c); },
  };
  const size_t wanted = kind == QLFontSampleString::VeryShort ? 1 : 2;
  SampleLine line;
  for (const auto& suits : kPasses) {
    for (int32_t range = 0, count = uset_getRangeCount(set); range < count; ++range) {
      UChar32 first, last;
      UErrorCode status = U_ZERO_ERROR;
      uset_getItem(set, range, &first, &last, nullptr, 0, &status);
      for (UChar32 c = first; c <= last; ++c) {
        if (!suits(c)) continue;
        std::u16string character(CreateStringWithLongCharacter(char32_t(c))->view());
        // The passes overlap: a number other than zero suits the second one too and would be added
        // twice.
        if (std::ranges::find(line, character) == line.end()) line.push_back(std::move(character));
        if (line.size() == wanted) return {line};
      }
    }
  }
  // One character where two were wanted is still an answer. With none, the result must have no
  // lines at all, as a single empty line would not count as empty.
  return line.empty() ? SampleLetters() : SampleLetters{line};
}

}  // namespace

SampleLetters SampleLettersForLanguage(SampleForm form, QLFontSampleString kind,
                                       const PLCharacterSet* characters, const PLString* language) {
  if (!language) return {};
  const std::string identifier = PLStringASCIIPrefix(language);
  // A tag that doesn't come through whole as ASCII gives no sample, rather than that of its
  // beginning.
  if (PLIndex(identifier.size()) != language->length()) return {};
  if (kind != QLFontSampleString::Long) {
    if (SampleLetters sample = SampleOfScript(kind, language); !sample.empty()) return sample;
  }
  const USetOwner letters = OpenIndexLetters(identifier);
  if (!letters) return {};
  if (kind == QLFontSampleString::Long) {
    // The digits join the set so that SortLetters finds them along with the letters.
    if (const auto digits = DigitsStringForLanguage(language)) {
      uset_addAllCodePoints(letters.get(), digits->units(), int32_t(digits->length()));
    }
  }
  return SampleLettersFromUSet(form, kind, characters, letters.get(), language);
}

SampleLetters SampleLettersFromUSet(SampleForm form, QLFontSampleString kind,
                                    const PLCharacterSet* characters, const USet* set,
                                    const PLString* language) {
  const SortedLetters sorted = SortLetters(set, characters, language);
  if (sorted.letters.empty()) return NumbersAndSymbols(kind, set);

  const SampleLine letters = InAlphabeticalOrder(sorted.letters, language);
  const SampleLine smallLetters = InAlphabeticalOrder(sorted.smallLetters, language);
  if (kind != QLFontSampleString::Long) {
    // There is a first letter, since an empty set of letters has returned above.
    SampleLine line = {letters.front()};
    if (kind == QLFontSampleString::Short && !smallLetters.empty()) line.push_back(smallLetters.front());
    return {line};
  }
  SampleLetters lines = {letters};
  if (!smallLetters.empty()) lines.push_back(smallLetters);
  // Wrapping comes before the digits are added, so they keep a line of their own.
  if (form == SampleForm::String) lines = LinesByWrapping(lines);
  if (!sorted.digits.empty()) {
    lines.push_back(DigitsFromOne(sorted.digits));
  } else {
    // The set belongs to the caller, so a clone is given to Adopt.
    AppendDigitLine(lines, DigitsForLanguage(language), PLCharacterSet::Adopt(uset_clone(set)));
  }
  return lines;
}
