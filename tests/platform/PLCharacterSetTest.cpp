/*
 * Tries character sets made from patterns, from ranges and from the predefined kinds, and the
 * mutable ones built on them. The tests check that contents alone decide equality and hash, that
 * wrong input gives a null or an empty set, and that a failed allocation in ICU surfaces as
 * std::bad_alloc. The memory test replaces ICU's allocation functions for the whole process.
 */
#include <gtest/gtest.h>
#include <unicode/uclean.h>

#include <cstdlib>
#include <vector>

#include "platform/plinth/PLCharacterSet.h"

namespace {

TEST(CharacterSet, EqualOnesHashAlikeAndCopiesPart) {
  // The pattern also names the string "ch". The set equals plain a to z, so only the single
  // characters count.
  const auto letters = PLCharacterSet::MakePattern(u"[a-z{ch}]");
  EXPECT_TRUE(PLEqual(letters, PLCharacterSet::MakeRange('a', 'z')));
  const auto changing = PLMake<PLMutableCharacterSet>(letters);
  EXPECT_TRUE(PLEqual(letters, changing));
  EXPECT_EQ(PLHash(letters), PLHash(changing));

  // Taken before the changes below, and compared after them to show that the two share no contents
  // that change.
  const auto copy = PLCharacterSetImmutableCopy(changing);
  // The end lies far beyond the last code point and is cut there. Only 'a' is left, and with the
  // emoji added next the count is 2.
  changing->removeRange('b', 0xFFFFFFFF);
  changing->add(*PLCharacterSet::MakeRange(0x1F600, 0x1F600));
  EXPECT_TRUE(PLEqual(letters, copy));
  // Copying a set that is already immutable gives back the same object.
  EXPECT_EQ(PLCharacterSetImmutableCopy(copy), copy);
  EXPECT_EQ(changing->count(), 2);
  EXPECT_TRUE(changing->contains(0x1F600));
  EXPECT_FALSE(letters->containsAll(*changing));
  changing->intersect(*letters);
  EXPECT_TRUE(letters->containsAll(*changing));
  changing->invert();
  // The intersection left only 'a', so the inverse holds all 0x110000 code points but one.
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
    // Printed as a number, so that a failure names the code point.
    for (char32_t character : c.in) EXPECT_TRUE(set->contains(character)) << uint32_t(character);
    for (char32_t character : c.out) EXPECT_FALSE(set->contains(character)) << uint32_t(character);
  }
}

TEST(CharacterSet, NeedsMemory) {
  // Static, because ICU takes plain function pointers, which cannot capture a local flag.
  static bool isMemoryFull = false;
  UErrorCode status = U_ZERO_ERROR;
  u_setMemoryFunctions(
      nullptr, [](const void*, size_t size) { return isMemoryFull ? nullptr : std::malloc(size); },
      [](const void*, void* memory, size_t size) { return std::realloc(memory, size); },
      [](const void*, void* memory) { std::free(memory); }, &status);
  // Made while there is still memory, so that below only the copying of it can fail.
  const auto letters = PLCharacterSet::MakeRange('a', 'z');
  isMemoryFull = true;
  EXPECT_THROW(PLCharacterSet::MakeRange('a', 'z'), std::bad_alloc);
  EXPECT_THROW(PLCharacterSet::MakePattern(u"[a-z]"), std::bad_alloc);
  EXPECT_THROW(PLMake<PLMutableCharacterSet>(letters), std::bad_alloc);
  // The functions stay installed after the test, so a flag left set would make ICU's later
  // allocations fail too.
  isMemoryFull = false;
}

}  // namespace
