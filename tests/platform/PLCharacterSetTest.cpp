#include <gtest/gtest.h>

#include <vector>

#include "platform/plinth/PLCharacterSet.h"

namespace {

TEST(CharacterSet, ReadsBitmapsOfEveryLength) {
  std::vector<std::byte> bitmap(8192 + 1 + 8192 + 1 + 3);
  bitmap['A' / 8] = std::byte{0b1110};  // A to C
  bitmap[8191] = std::byte{0x80};       // U+FFFF
  bitmap[8192] = std::byte{1};
  bitmap[8193] = std::byte{1};                 // U+10000
  bitmap[8192 + 1 + 8192] = std::byte{16};     // the last plane, cut short
  bitmap[8192 + 1 + 8192 + 3] = std::byte{1};  // U+100010
  const auto set = PLCharacterSet::MakeBitmap(bitmap);
  std::vector<std::pair<uint32_t, uint32_t>> ranges;
  set->forEachRange([&](char32_t first, char32_t last) { ranges.emplace_back(first, last); });
  EXPECT_EQ(ranges, (std::vector<std::pair<uint32_t, uint32_t>>{
                        {'A', 'C'}, {0xFFFF, 0x10000}, {0x100010, 0x100010}}));
  EXPECT_EQ(set->count(), 6);
  EXPECT_EQ(PLCharacterSet::MakeBitmap({})->count(), 0);
  bitmap.resize(8193);  // a plane without bits
  EXPECT_EQ(PLCharacterSet::MakeBitmap(bitmap)->count(), 4);
}

TEST(CharacterSet, EqualOnesHashAlikeAndCopiesPart) {
  const auto letters = PLCharacterSet::MakePattern(u"[a-z{ch}]");
  EXPECT_TRUE(PLEqual(letters, PLCharacterSet::MakeRange('a', 'z')));
  const auto changing = PLMake<PLMutableCharacterSet>(letters);
  EXPECT_TRUE(PLEqual(letters, changing));
  EXPECT_EQ(PLHash(letters), PLHash(changing));

  const auto copy = PLCharacterSetImmutableCopy(changing);
  changing->removeRange('b', 0xFFFFFFFF);
  changing->add(*PLCharacterSet::MakeRange(0x1F600, 0x1F600));
  EXPECT_TRUE(PLEqual(letters, copy));
  EXPECT_EQ(PLCharacterSetImmutableCopy(copy), copy);
  EXPECT_EQ(changing->count(), 2);
  EXPECT_TRUE(changing->contains(0x1F600));
  EXPECT_FALSE(letters->containsAll(*changing));
  changing->intersect(*letters);
  EXPECT_TRUE(letters->containsAll(*changing));
  changing->invert();
  EXPECT_EQ(changing->count(), 0x110000 - 1);
  EXPECT_FALSE(changing->contains('a'));
}

TEST(CharacterSet, RefusesWrongPatternsAndRanges) {
  EXPECT_FALSE(PLCharacterSet::MakePattern(u"[:script=Nowhere:]"));
  EXPECT_FALSE(PLCharacterSet::MakePattern(u"[a-"));
  EXPECT_EQ(PLCharacterSet::MakeRange('b', 'a')->count(), 0);
  EXPECT_EQ(PLCharacterSet::MakeRange(0x110000, 0xFFFFFFFF)->count(), 0);
  EXPECT_FALSE(PLCharacterSet::MakeRange(0, 0xFFFFFFFF)->contains(0xFFFFFFFF));
}

TEST(CharacterSet, KnowsTheSetsOfTextRules) {
  const struct {
    PLPredefinedSet set;
    std::u32string in, out;
  } cases[] = {
      {PLPredefinedSet::NonBase, U"\u0301\u0903\u20DD", U"a\u200D"},
      {PLPredefinedSet::ControlAndFormat, U"\u0001\u200D", U" a"},
      {PLPredefinedSet::DecimalDigit, U"0\u0664\U0001D7CE", U"a\u00B2"},
      {PLPredefinedSet::Punctuation, U".\u3002\u00AB", U"+a"},
      {PLPredefinedSet::Newline, U"\n\r\u2028", U" \t"},
      {PLPredefinedSet::Whitespace, U" \t\u3000", U"\n\u200B"},
  };
  for (const auto& c : cases) {
    const PLCharacterSet* set = PLCharacterSetGetPredefined(c.set);
    for (char32_t character : c.in) EXPECT_TRUE(set->contains(character)) << uint32_t(character);
    for (char32_t character : c.out) EXPECT_FALSE(set->contains(character)) << uint32_t(character);
  }
}

}  // namespace
