#include <gtest/gtest.h>

#include "core/Strings.h"
#include "platform/plinth/PLFormat.h"

namespace {

TEST(Strings, ReadCodesAndNumbers) {
  const struct {
    const char* text;
    uint32_t code;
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

TEST(Strings, SplitAtTheFirstSeparator) {
  PLRange before{7, 7}, after{7, 7};
  EXPECT_FALSE(SplitStringAtSeparator(PLSTR("wght"), before, after));
  EXPECT_EQ(before, (PLRange{7, 7}));
  EXPECT_TRUE(SplitStringAtSeparator(PLSTR("wght=4=5"), before, after));
  EXPECT_EQ(before, (PLRange{0, 4}));
  EXPECT_EQ(after, (PLRange{5, 3}));
}

TEST(Strings, AreWalkedByCharacters) {
  const auto text = PLSTR("a\U0001F600b\U0001F601\U0001F602c");
  std::string seen;
  EnumerateCharactersInRange(text, {0, 3}, [&](PLRange range, char32_t character, bool&) {
    seen += PLFormat("%ld+%ld %X, ", range.location, range.length, character)->utf8();
  });
  EnumerateCharactersInRange(text, {1, 1},
                             [&](PLRange, char32_t c, bool&) { seen += PLFormat("%X", c)->utf8(); });
  EXPECT_EQ(seen, "0+1 61, 1+2 1F600, D83D") << "half a pair at the range's end stands alone";

  const auto faces = PLCharacterSet::MakeRange(0x1F600, 0x1F64F);
  EXPECT_EQ(RangeOfCharactersFromSet(text, faces, {0, text->length()}, 0), (PLRange{1, 2}));
  EXPECT_EQ(RangeOfCharactersFromSet(text, faces, {3, text->length() - 3}, 0), (PLRange{4, 4}));
  EXPECT_EQ(RangeOfCharactersFromSet(text, faces, {0, 1}, 0).location, kPLNotFound);

  const auto isFace = [&](PLRange, char32_t character) { return faces->contains(character); };
  EXPECT_EQ(CreateStringByDeletingLongCharactersPassingTest(text, isFace)->utf8(), "abc");
  EXPECT_EQ(
      CreateStringByDeletingLongCharactersPassingTest(text, [](PLRange, char32_t) { return true; })->length(),
      0);
  EXPECT_EQ(CreateStringByDeletingLongCharactersPassingTest(PLSTR("abc"), isFace)->utf8(), "abc");
  const auto kept = PLShare(PLSTR("abc"));
  EXPECT_EQ(CreateStringByDeletingLongCharactersPassingTest(kept, isFace), kept) << "the very same string";
  std::vector<PLIndex> places;
  CreateStringByDeletingLongCharactersPassingTest(text, [&](PLRange range, char32_t character) {
    places.push_back(range.location);
    return character > 0xFFFF;
  });
  EXPECT_EQ(places, (std::vector<PLIndex>{0, 1, 1, 2, 2, 2})) << "places in the text as shortened so far";
}

TEST(Strings, AndRangesComeOutOfAnICUSet) {
  UErrorCode status = U_ZERO_ERROR;
  USet* const set = uset_openPattern(u"[A-C{ch}{}{\u0915\u094D\u0937}]", -1, &status);
  std::string items;
  const auto range = [&](char32_t first, char32_t end) { items += PLFormat("%X-%X ", first, end)->utf8(); };
  EXPECT_TRUE(
      IterateItems(set, &status, range, [&](const PLString* text) { items += '{' + text->utf8() + '}'; }));
  EXPECT_EQ(items, "41-44 {}{ch}{\u0915\u094D\u0937}");
  status = U_ZERO_ERROR;
  items.clear();
  EXPECT_TRUE(IterateItemRanges(set, &status, range));
  EXPECT_EQ(items, "41-44 ");
  status = U_ILLEGAL_ARGUMENT_ERROR;
  EXPECT_FALSE(IterateItemRanges(set, &status, range));
  EXPECT_FALSE(IterateItemRanges(nullptr, &status, range));
  uset_close(set);
}

}  // namespace
