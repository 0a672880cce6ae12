/*
 * Decides which format characters keep a glyph of their own, from fixed ranges here and from the
 * prepended concatenation marks of ICU's Unicode data. A single character is tested against both
 * sources. The enumeration walks the same sources except the tag characters, and the character set
 * is filled from it once, at first use.
 */
#include "faces/VisibleFormatters.h"

#include <quillet/QLFont.h>
#include <unicode/uchar.h>
#include <unicode/uset.h>

#include "platform/plinth/PLCharacterSet.h"

namespace {

struct Range {
  char32_t first, last;
  constexpr bool contains(char32_t character) const { return character >= first && character <= last; }
};
constexpr Range kFormatters[] = {
    {0x180B, 0x180F},    // Mongolian variation selectors and vowel separator
    {0x200C, 0x200D},    // ZWNJ, ZWJ
    {0x13430, 0x1343F},  // groups of Egyptian hieroglyphs
};
// Tag digits, tag small letters and the cancel tag. They stand apart from kFormatters so that the
// test can accept them while the enumeration passes them over.
constexpr Range kTagCharacters[] = {{0xE0030, 0xE0039}, {0xE0061, 0xE007A}, {0xE007F, 0xE007F}};

template <size_t N>
constexpr bool AnyContains(const Range (&ranges)[N], char32_t character) {
  for (const Range& range : ranges) {
    if (range.contains(character)) return true;
  }
  return false;
}

}  // namespace

bool IsVisibleFormatter(char32_t character) {
  return AnyContains(kFormatters, character) || AnyContains(kTagCharacters, character) ||
         u_hasBinaryProperty(UChar32(character), UCHAR_PREPENDED_CONCATENATION_MARK);
}

void ForEachVisibleFormatter(const std::function<void(char32_t character)>& visit) {
  const auto visitRange = [&](char32_t first, char32_t last) {
    for (char32_t character = first; character <= last; ++character) visit(character);
  };
  for (const auto& [first, last] : kFormatters) visitRange(first, last);
  UErrorCode status = U_ZERO_ERROR;
  const USet* marks = u_getBinaryPropertySet(UCHAR_PREPENDED_CONCATENATION_MARK, &status);
  // When ICU fails to give the set, the status ends the loop before the first item is read.
  for (int32_t i = 0; U_SUCCESS(status) && i < uset_getItemCount(marks); ++i) {
    UChar32 first = 0, last = 0;
    // ICU returns 0 for an item that is a range and a length for one that is a string, which has
    // no first and last to visit.
    if (uset_getItem(marks, i, &first, &last, nullptr, 0, &status) == 0)
      visitRange(char32_t(first), char32_t(last));
  }
}

PLCharacterSetRef _QLGetVisibleFormatterCharacterSet() {
  // Made once and never released, so the pointer stays good until the process ends. Callers get no
  // reference of their own to give back.
  static const PLCharacterSet& formatters = *[] {
    auto set = PLMake<PLMutableCharacterSet>();
    ForEachVisibleFormatter([&](char32_t character) { set->addRange(character, character); });
    return PLCharacterSetImmutableCopy(set).detach();
  }();
  return &formatters;
}
