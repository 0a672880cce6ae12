// Substrings, splitting and joining.
#include <algorithm>

#include "platform/plinth/PLText.h"

// Splitting "a,,b" at "," gives "a", "" and "b". Empty pieces are kept, so there is one piece more
// than separators, and an empty string gives one empty piece.
TPLRef<PLArray> PLStringSplit(const PLString* string, std::u16string_view separator) {
  if (!string) return nullptr;
  PLMutableArray pieces;
  std::u16string_view rest = string->view();
  // An empty separator would be found at 0 without shortening the rest, and the loop would never
  // end. The string stays whole instead.
  if (!separator.empty()) {
    for (size_t at; (at = rest.find(separator)) != std::u16string_view::npos;) {
      pieces.append(PLString::Make(rest.substr(0, at)));
      rest.remove_prefix(at + separator.size());
    }
  }
  pieces.append(PLString::Make(rest));
  return PLArrayImmutableCopy(&pieces);
}

TPLRef<PLString> PLStringJoin(const PLArray* strings, std::u16string_view separator) {
  if (!strings) return nullptr;
  std::u16string joined;
  // An empty `joined` could not stand for this flag: "" and "b" must join to ",b". Values that are
  // not strings are skipped along with their separator.
  bool isFirst = true;
  for (PLTypeRef value : *strings) {
    const PLString* string = PLCast<PLString>(value);
    if (!string) continue;
    if (!isFirst) joined += separator;
    joined += string->view();
    isFirst = false;
  }
  return PLString::Make(joined);
}

TPLRef<PLString> PLStringReplaceAll(const PLString* string, std::u16string_view text,
                                    std::u16string_view with) {
  if (!string || text.empty() || string->view().find(text) == std::u16string_view::npos) {
    return PLStringImmutableCopy(string);
  }
  std::u16string changed;
  std::u16string_view rest = string->view();
  for (size_t at; (at = rest.find(text)) != std::u16string_view::npos;) {
    changed += rest.substr(0, at);
    changed += with;
    // The search goes on behind the match and never looks at inserted text, so replacing "a" with
    // "aa" in "aba" ends with "aabaa".
    rest.remove_prefix(at + text.size());
  }
  changed += rest;
  return PLString::Make(changed);
}

// Stops at the first unit beyond ASCII, so "abcé" gives "abc" and each unit fits in a char.
std::string PLStringASCIIPrefix(const PLString* string) {
  if (!string) return {};
  const std::u16string_view units = string->view();
  return std::string(units.begin(),
                     std::find_if(units.begin(), units.end(), [](char16_t c) { return c >= 0x80; }));
}
