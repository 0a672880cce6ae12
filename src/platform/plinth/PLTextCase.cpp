// Case mapping, by the rules of a language.
#include <unicode/uchar.h>
#include <unicode/ustring.h>

#include <cstdint>

#include "platform/plinth/PLText.h"

namespace {

// `map` is one of ICU's functions that write a changed text and tell its length.
template <class Map>
TPLRef<PLString> Mapped(const PLString* string, const Map& map) {
  // ICU counts in int32_t, so longer strings are passed to the copy unmapped. Stopping at a
  // quarter of that range also leaves room for growth, as a full case mapping can turn one unit
  // into three.
  if (!string || string->length() > INT32_MAX / 4) return PLStringImmutableCopy(string);
  // Eight spare units let a slightly longer result, such as "ß" becoming "Ss", fit on the first
  // run.
  std::u16string units(size_t(string->length()) + 8, u'\0');
  const auto run = [&](UErrorCode& status) {
    return map(units.data(), int32_t(units.size()), string->units(), int32_t(string->length()), &status);
  };
  UErrorCode status = U_ZERO_ERROR;
  int32_t length = run(status);
  // ICU reports the whole length needed even when it runs out of room, so a second run is enough.
  // The status must be cleared first, because ICU functions return at once when handed a failure.
  if (status == U_BUFFER_OVERFLOW_ERROR) {
    units.resize(size_t(length));
    status = U_ZERO_ERROR;
    length = run(status);
  }
  const std::u16string_view mapped(units.data(), size_t(length));
  return U_FAILURE(status) || mapped == string->view() ? PLStringImmutableCopy(string)
                                                       : PLString::Make(mapped);
}

// A null locale becomes an empty name, not a null pointer, which ICU would take as the process's
// default locale.
std::string CasingLocale(const PLString* locale) { return locale ? locale->utf8() : std::string(); }

}  // namespace

TPLRef<PLString> PLStringFoldCase(const PLString* string) {
  return Mapped(string, [](char16_t* into, int32_t capacity, const char16_t* units, int32_t length,
                           UErrorCode* status) {
    return u_strFoldCase(into, capacity, units, length, U_FOLD_CASE_DEFAULT, status);
  });
}

// The locale matters for some letters: under "tr", "I" becomes a dotless "ı".
TPLRef<PLString> PLStringLowercase(const PLString* string, const PLString* locale) {
  const std::string name = CasingLocale(locale);
  return Mapped(string, [&](char16_t* into, int32_t capacity, const char16_t* units, int32_t length,
                            UErrorCode* status) {
    return u_strToLower(into, capacity, units, length, name.c_str(), status);
  });
}

TPLRef<PLString> PLStringCapitalize(const PLString* string, const PLString* locale) {
  const std::string name = CasingLocale(locale);
  return Mapped(string, [&](char16_t* into, int32_t capacity, const char16_t* units, int32_t length,
                            UErrorCode* status) {
    // Without a break iterator of ours, ICU finds the words by the locale's rules and lowercases
    // the rest of each: "hELLO wORLD" becomes "Hello World".
    return u_strToTitle(into, capacity, units, length, nullptr, name.c_str(), status);
  });
}
