#include "core/Strings.h"

#include <charconv>
#include <string>

#include "platform/plinth/PLText.h"

int StringCompare(const PLString* a, const PLString* b) {
  if (a == b) return 0;
  if (!a || !b) return a ? 1 : -1;
  return PLStringCompare(a, b, kPLCompareLocalized);
}

uint32_t FourCharCodeFromString(const PLString* string) {
  if (!string || string->length() == 0 || string->length() > 4) return 0;
  uint32_t code = 0;
  bool ascii = true;
  for (PLIndex i = 0; i < 4; ++i) {
    ascii = ascii && i < string->length() && (*string)[i] < 0x80;
    code = code << 8 | (ascii ? uint8_t((*string)[i]) : ' ');
  }
  return code;
}

TPLRef<PLString> StringFromFourCharCode(uint32_t code) {
  const char16_t units[] = {char16_t(code >> 24), char16_t(code >> 16 & 0xFF), char16_t(code >> 8 & 0xFF),
                            char16_t(code & 0xFF)};
  return PLString::Make({units, std::size(units)});
}

TPLRef<PLString> CopyLowercasedString(const PLString* string) {
  return string ? PLStringFoldCase(string) : nullptr;
}

TPLRef<PLString> CreateStringWithLongCharacter(char32_t character) {
  char16_t units[2];
  return PLString::Make({units, PLEncodeUTF16(character, units)});
}

TPLRef<PLNumber> CreateNumberFromString(const PLString* string) {
  if (!string) return nullptr;
  const std::string text = string->utf8();
  const char* const end = text.data() + text.size();
  const auto readsAll = [&](auto& value) {
    const auto [stop, error] = std::from_chars(text.data(), end, value);
    return error == std::errc() && stop == end;
  };
  int64_t integer;
  if (readsAll(integer)) return PLNumber::Make(integer);
  double real;
  return readsAll(real) ? PLNumber::Make(real) : nullptr;
}

TPLRef<PLString> ArrayComponentsJoinedByString(const PLArray* strings, const PLString* separator) {
  return PLStringJoin(strings, separator->view());
}

bool IterateItems(const USet* set, UErrorCode* status, const std::function<void(char32_t, char32_t)>& range,
                  const std::function<void(const PLString*)>& string) {
  if (!set || U_FAILURE(*status)) return false;
  bool any = false;
  std::u16string text(2, u'\0');
  const int32_t ranges = uset_getRangeCount(set);  // they come before the strings
  for (int32_t i = 0, n = uset_getItemCount(set); i < n; ++i) {
    UChar32 first, last;
    int32_t length = uset_getItem(set, i, &first, &last, text.data(), int32_t(text.size()), status);
    if (*status == U_BUFFER_OVERFLOW_ERROR) {
      *status = U_ZERO_ERROR;
      text.resize(size_t(length));
      length = uset_getItem(set, i, &first, &last, text.data(), length, status);
    }
    if (U_FAILURE(*status)) break;
    if (i < ranges) {
      range(char32_t(first), char32_t(last) + 1);
    } else {
      string(PLString::Make({text.data(), size_t(length)}));
    }
    any = true;
  }
  return any;
}

bool IterateItemRanges(const USet* set, UErrorCode* status,
                       const std::function<void(char32_t, char32_t)>& range) {
  return IterateItems(set, status, range, [](const PLString*) {});
}
