/*
 * Checks the conversion of text into four-character codes and numbers, and the walk over an ICU
 * set, which hands ranges and strings to separate callbacks and reports failure through its
 * result.
 */
#include <gtest/gtest.h>

#include "core/Strings.h"
#include "platform/plinth/PLFormat.h"

namespace {

TEST(Strings, ReadCodesAndNumbers) {
  const struct {
    const char* text;
    // The first character goes into the highest byte and spaces fill the rest, so "ab" is read as
    // "ab  ". From the first non-ASCII character on, only spaces follow. Empty text and more than
    // four characters give 0.
    uint32_t code;
    // The whole text has to be a number, so "12a" gives none.
    const char* number;  // null: none
  } cases[] = {
      {"ab", 'a' << 24 | 'b' << 16 | ' ' << 8 | ' ', nullptr},
      {"12", '1' << 24 | '2' << 16 | ' ' << 8 | ' ', "12"},
      {"-1.5", uint32_t('-' << 24 | '1' << 16 | '.' << 8 | '5'), "-1.5"},
      {"a\u00E9b", 'a' << 24 | ' ' << 16 | ' ' << 8 | ' ', nullptr},
      {"12a", '1' << 24 | '2' << 16 | 'a' << 8 | ' ', nullptr},
      {"abcde", 0, nullptr},
      {"", 0, nullptr},
  };
  for (const auto& [text, code, number] : cases) {
    const auto string = PLString::MakeUTF8(text);
    EXPECT_EQ(FourCharCodeFromString(string), code) << text;
    const auto value = CreateNumberFromString(string);
    EXPECT_EQ(value ? value->describe()->utf8() : "", number ? number : "") << text;
  }
  EXPECT_FALSE(CreateNumberFromString(PLSTR("12"))->isReal());
  EXPECT_EQ(FourCharCodeFromString(nullptr), 0u);
}

TEST(Strings, AndRangesComeOutOfAnICUSet) {
  UErrorCode status = U_ZERO_ERROR;
  USet* const set = uset_openPattern(u"[A-C{ch}{}{\u0915\u094D\u0937}]", -1, &status);
  std::string items;
  // The end is exclusive: A to C arrives as 41-44.
  const auto range = [&](char32_t first, char32_t end) { items += PLFormat("%X-%X ", first, end)->utf8(); };
  EXPECT_TRUE(
      IterateItems(set, &status, range, [&](const PLString* text) { items += '{' + text->utf8() + '}'; }));
  EXPECT_EQ(items, "41-44 {}{ch}{\u0915\u094D\u0937}");
  status = U_ZERO_ERROR;
  items.clear();
  // The same set without a callback for strings yields only its ranges.
  EXPECT_TRUE(IterateItemRanges(set, &status, range));
  EXPECT_EQ(items, "41-44 ");
  status = U_ILLEGAL_ARGUMENT_ERROR;
  // An error already in status makes the call fail, as is usual with ICU, so status has to be
  // reset before each use.
  EXPECT_FALSE(IterateItemRanges(set, &status, range));
  EXPECT_FALSE(IterateItemRanges(nullptr, &status, range));
  uset_close(set);
}

}  // namespace
