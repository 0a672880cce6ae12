#include "core/LineBreakOpportunities.h"

#include <unicode/ubrk.h>

#include <algorithm>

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

UBreakIterator* CopyBreakIterator(const PLString* locale) {
  UErrorCode status = U_ZERO_ERROR;
  const std::string name = locale ? PLStringASCIIPrefix(locale).substr(0, 255) : "en_US";
  return ubrk_open(UBRK_LINE, name.c_str(), nullptr, 0, &status);
}

// An iterator and the text it was last used on. For a new text, or a place far from the last one, ICU
// goes back to where it can be sure, which is often the paragraph's start; lines follow each other, so
// it mostly needs to go on from the last break.
class Opportunities {
 public:
  explicit Opportunities(const PLString* locale) : fIterator(CopyBreakIterator(locale)) {}
  ~Opportunities() { ubrk_close(fIterator); }
  Opportunities(const Opportunities&) = delete;
  Opportunities& operator=(const Opportunities&) = delete;

  std::optional<PLIndex> preceding(const TCharStream& stream, UText* text, int32_t index) {
    if (!fIterator) return {};
    if (fStream != stream.identity()) {
      UErrorCode status = U_ZERO_ERROR;
      ubrk_setUText(fIterator, text, &status);
      fStream = U_SUCCESS(status) ? stream.identity() : 0;
      if (!fStream) return {};
    }
    const int32_t last = ubrk_current(fIterator);
    if (last < index && index <= last + kNear) {
      for (int32_t next; (next = ubrk_next(fIterator)) != UBRK_DONE;) {
        if (next >= index) return ubrk_previous(fIterator);
      }
    }
    return std::max(ubrk_preceding(fIterator, index), 0);
  }

 private:
  static constexpr int32_t kNear = 1000;

  UBreakIterator* fIterator;
  uint64_t fStream = 0;
};

// The user's locale as it was at first, and the last other one that was asked for.
struct ThreadOpportunities {
  std::optional<Opportunities> ofUser, ofLocale;
  TPLRef<PLString> locale;

  Opportunities& of(const PLString* wanted) {
    if (!wanted) return ofUser ? *ofUser : ofUser.emplace(CopyDefaultLocale());
    if (!PLEqual(locale, wanted)) {
      locale = PLStringImmutableCopy(wanted);
      ofLocale.emplace(wanted);
    }
    return *ofLocale;
  }
};

}  // namespace

std::optional<PLIndex> PrecedingLineBreak(const TCharStream& stream, UText* text, PLIndex index,
                                          const PLString* locale) {
  ThreadSpecificTable* const table = GetTable();
  if (!table) return ThreadOpportunities().of(locale).preceding(stream, text, int32_t(index));
  auto& slot = (*table)[ThreadSpecificKey::BreakIterator];
  if (!slot.value) {
    slot = {reinterpret_cast<uint64_t>(new ThreadOpportunities),
            [](uint64_t value) { delete reinterpret_cast<ThreadOpportunities*>(value); }};
  }
  return reinterpret_cast<ThreadOpportunities*>(slot.value)
      ->of(locale)
      .preceding(stream, text, int32_t(index));
}
