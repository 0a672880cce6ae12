#include "core/LineBreakOpportunities.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uloc.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "core/ThreadSpecificTable.h"
#include "core/locale/Languages.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"

namespace {

TPLRef<PLString> CopyDefaultLocale() {
  const auto preference = PLPreferencesCopyValue(PLSTR("KestrelTextBreakLocale"));
  if (const PLString* const locale = PLCast<PLString>(preference)) {
    return PLLocaleCreateCanonicalLanguageIdentifierFromString(locale);
  }
  return CopyPreferredLanguage();
}

// By the strict rules, unless the locale asks for others: by ICU's own choice lines in Japanese, and only
// those, may begin with small kana and with the mark of a long vowel.
UBreakIterator* CopyBreakIterator(const PLString* locale) {
  const std::string asked = locale ? PLStringASCIIPrefix(locale).substr(0, 255) : "en_US";
  char name[ULOC_FULLNAME_CAPACITY] = "", rules[16];
  UErrorCode status = U_ZERO_ERROR;
  uloc_getName(asked.c_str(), name, sizeof name - 1, &status);
  if (uloc_getKeywordValue(name, "lb", rules, sizeof rules, &status) == 0)
    uloc_setKeywordValue("lb", "strict", name, sizeof name, &status);
  const bool isKnown = U_SUCCESS(status);
  status = U_ZERO_ERROR;
  return ubrk_open(UBRK_LINE, isKnown ? name : asked.c_str(), nullptr, 0, &status);
}

// A word behind a word and a space: a line may begin there in every language, whatever else is around (UAX
// #14).
bool IsCertainOpportunity(const char16_t* units, int32_t index) {
  constexpr uint32_t kLetters = U_GC_LU_MASK | U_GC_LL_MASK | U_GC_LO_MASK | U_GC_ND_MASK;
  if (index == 0 || units[index - 1] != ' ' || !(U_GET_GC_MASK(units[index]) & kLetters)) return false;
  int32_t before = index - 2;
  while (before > 0 && U_GET_GC_MASK(units[before]) & U_GC_M_MASK) --before;
  return before >= 0 && U_GET_GC_MASK(units[before]) & kLetters;
}

bool IsKanaOrHan(UChar32 character) { return character >= 0x3040 && character <= 0x9FFF; }

// An iterator and the text it was last used on. For a new text, or a place far from the last one, ICU
// goes back to where it can be sure, which is often the paragraph's start. So it is given the text from a
// certain opportunity on, or else goes on from the last break, since lines follow each other.
class Opportunities {
 public:
  explicit Opportunities(const PLString* locale) : fIterator(CopyBreakIterator(locale)) {}
  ~Opportunities() { ubrk_close(fIterator); }
  Opportunities(const Opportunities&) = delete;
  Opportunities& operator=(const Opportunities&) = delete;
  explicit operator bool() const { return fIterator; }  // false when memory was short

  std::optional<PLIndex> preceding(const TCharStream& stream, UText* text, int32_t index) {
    if (index > stream.length()) return stream.length();
    const auto [units, range] = stream.GetSegment(stream.start());
    if (range.length == stream.length() && IsCertainOpportunity(units, index - 1)) return index - 1;
    if (!fIterator || !SelectText(stream, text, index)) return {};
    const int32_t end = index - fStart, last = ubrk_current(fIterator);
    if (last < end && end <= last + kNear) {
      // Between these ICU is sure at once.
      if (end > last + kWord && IsKanaOrHan(utext_char32At(text, index - kFewUnits)))
        ubrk_following(fIterator, end - kFewUnits);
      for (int32_t next = ubrk_current(fIterator); next != UBRK_DONE; next = ubrk_next(fIterator)) {
        if (next >= end) return fStart + ubrk_previous(fIterator);
      }
    }
    return fStart + std::max(ubrk_preceding(fIterator, end), 0);
  }

  bool isBoundary(std::u16string_view text, int32_t index) {
    UErrorCode status = U_ZERO_ERROR;
    if (fIterator) ubrk_setText(fIterator, text.data(), int32_t(text.size()), &status);
    return fIterator && U_SUCCESS(status) && ubrk_isBoundary(fIterator, index);
  }

 private:
  static constexpr int32_t kNear = 1000, kWord = 16, kFewUnits = 4;

  // Text that the iterator has passed is not searched: it knows the opportunities there.
  bool SelectText(const TCharStream& stream, UText* text, int32_t index) {
    const bool hasText = fStream == stream.identity() && index > fStart;
    const int32_t known = hasText ? fStart + ubrk_current(fIterator) + kWord : 0;
    const auto [units, range] = stream.GetSegment(stream.start());
    const int32_t limit = range.length == stream.length() ? std::max(known, index - kNear) : index;
    int32_t start = index - 1;
    while (start > limit && !IsCertainOpportunity(units, start)) --start;
    UErrorCode status = U_ZERO_ERROR;
    if (start > limit) {
      fStart = start;
      ubrk_setText(fIterator, units + start, int32_t(range.length) - start, &status);
    } else if (!hasText) {
      fStart = 0;
      ubrk_setUText(fIterator, text, &status);
    }
    fStream = U_SUCCESS(status) ? stream.identity() : 0;
    return fStream != 0;
  }

  UBreakIterator* fIterator;
  uint64_t fStream = 0;
  int32_t fStart = 0;  // of the iterator's text in that of the stream
};

// The user's locale as it was at first, and the last other one that was asked for. Texts that stand alone
// have an iterator of their own, so that the others keep their places.
struct ThreadOpportunities {
  std::optional<Opportunities> ofUser, ofLocale, ofOthers;
  TPLRef<PLString> locale;

  Opportunities& of(const PLString* wanted) {
    if (!wanted) return ofUser && *ofUser ? *ofUser : ofUser.emplace(CopyDefaultLocale());
    if (!ofLocale || !*ofLocale || !PLEqual(locale, wanted)) {
      locale = PLStringImmutableCopy(wanted);
      ofLocale.emplace(wanted);
    }
    return *ofLocale;
  }
};

// The function gets those of the thread, or new ones when it has no table any more.
template <class Function>
auto WithOpportunities(const Function& function) {
  ThreadSpecificTable* const table = GetTable();
  if (!table) {
    ThreadOpportunities opportunities;
    return function(opportunities);
  }
  auto& slot = (*table)[ThreadSpecificKey::BreakIterator];
  if (!slot.value) {
    slot = {reinterpret_cast<uint64_t>(new ThreadOpportunities),
            [](uint64_t value) { delete reinterpret_cast<ThreadOpportunities*>(value); }};
  }
  return function(*reinterpret_cast<ThreadOpportunities*>(slot.value));
}

}  // namespace

std::optional<PLIndex> PrecedingLineBreak(const TCharStream& stream, UText* text, PLIndex index,
                                          const PLString* locale) {
  return WithOpportunities([&](ThreadOpportunities& opportunities) {
    return opportunities.of(locale).preceding(stream, text, int32_t(index));
  });
}

bool IsLineBreak(std::u16string_view text, PLIndex index) {
  return WithOpportunities([&](ThreadOpportunities& opportunities) {
    auto& others = opportunities.ofOthers;
    return (others ? *others : others.emplace(nullptr)).isBoundary(text, int32_t(index));
  });
}

PLIndex PassInvisible(const TCharStream& stream, PLIndex index) {
  TCharStreamIterator text(stream);
  for (PLIndex next = index; index < stream.end(); index = ++next) {
    const auto character = UChar32(text.GetFullChar(next));
    if (!u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) break;
  }
  return index;
}

PLIndex EndOfFirstLetter(const TCharStream& stream, PLIndex start) {
  const PLRange letter = stream.GetClusterRangeAtIndex(PassInvisible(stream, start),
                                                       PLStringCharacterClusterType::ComposedCharacter);
  return PassInvisible(stream, letter.end());
}
