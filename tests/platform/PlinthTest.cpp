// What a program that uses the library sees: only the public headers.
#include <gtest/gtest.h>
#include <plinth/Plinth.h>

#include <random>
#include <vector>

namespace {

TPLRef<PLString> Make(const char* text) { return PLAdopt(PLStringCreateWithUTF8(text)); }

TEST(Plinth, CarriesValuesInAndOut) {
  const auto text = Make("Gr\u00FC\u00DFe \U0001F600");
  // Six units for the letters and the space, and two for the surrogate pair of the last character.
  EXPECT_EQ(PLStringGetLength(text), 8);
  EXPECT_EQ(std::u16string(PLStringGetUnits(text), 8), u"Gr\u00FC\u00DFe \U0001F600");
  EXPECT_EQ(PLStringAsUTF8(text), "Gr\u00FC\u00DFe \U0001F600");
  char small[4] = "abc";
  // Four bytes and the terminator do not fit into four. The result is the length that was needed,
  // and the buffer keeps its old text.
  EXPECT_EQ(PLStringGetUTF8(Make("four"), small, 4), 4);
  EXPECT_STREQ(small, "abc");

  const auto size = PLAdopt(PLNumberCreateWithDouble(12.5));
  const auto sizeKey = Make("size"), boldKey = Make("bold");
  const PLTypeRef keys[] = {sizeKey, boldKey}, values[] = {size, kPLBooleanTrue};
  const auto options = PLAdopt(PLDictionaryCreate(keys, values, 2));
  // The key is a new string, so the lookup has to compare the text and not the address.
  const PLTypeRef found = PLDictionaryGetValue(options, Make("size"));
  ASSERT_EQ(PLGetTypeID(found), PLNumberGetTypeID());
  EXPECT_EQ(PLNumberGetDouble(PLNumberRef(found)), 12.5);
  EXPECT_EQ(PLNumberGetInteger(PLNumberRef(found)), 12);
  // The dictionary owns what it found. The extra reference from PLRetain is handed to kept, which
  // gives it back at the end.
  const TPLRef<void> kept = PLAdopt(PLRetain(found));
  EXPECT_EQ(PLNumberGetInteger(PLNumberRef(kept.get())), 12);
  // Both arrays need room for as many entries as the dictionary holds.
  PLTypeRef keysAgain[2], valuesAgain[2];
  PLDictionaryGetKeysAndValues(options, keysAgain, valuesAgain);
  EXPECT_TRUE(std::equal(keys, keys + 2, keysAgain) && std::equal(values, values + 2, valuesAgain));
  EXPECT_TRUE(PLBooleanGetValue(PLBooleanRef(valuesAgain[1])));

  const auto list = PLAdopt(PLArrayCreate(values, 2));
  EXPECT_EQ(PLArrayGetValueAtIndex(list, 1), kPLBooleanTrue);
  EXPECT_TRUE(PLSetContainsValue(PLAdopt(PLSetCreate(keys, 2)), Make("bold")));
  EXPECT_EQ(PLURLPath(PLAdopt(PLURLCreateWithPath("/fonts/A b.ttf"))), "/fonts/A b.ttf");
  // The set holds the character as one code point and not as its two surrogates.
  EXPECT_TRUE(PLCharacterSetContains(PLAdopt(PLCharacterSetCreateWithCharactersInString(text)), 0x1F600));
  EXPECT_EQ(PLDataGetLength(PLAdopt(PLDataCreate("abc", 3))), 3);
}

// Or sets of them, which files from anywhere may hold, would take quadratic time.
TEST(Plinth, HashesDifferentValuesApart) {
  // The key and the count are the same each time, so a hash that left out the values would put
  // such dictionaries all in one place.
  const auto one = [](double value) {
    const auto key = Make("key");
    const auto number = PLAdopt(PLNumberCreateWithDouble(value));
    const PLTypeRef keys[] = {key}, values[] = {number};
    return PLAdopt(PLDictionaryCreate(keys, values, 1));
  };
  // Equal dictionaries that were built separately must hash alike, or lookups would miss them.
  EXPECT_EQ(PLHash(one(1)), PLHash(one(1)));
  EXPECT_NE(PLHash(one(1)), PLHash(one(2)));

  // The highest bits of a product depend on the lower ones, but no other bit depends on them.
  const auto hash = [](const char16_t* text) { return PLHash(PLAdopt(PLStringCreateWithUTF16(text, 8))); };
  EXPECT_EQ(hash(u"abcdefgh"), hash(u"abcdefgh"));
  // The second text differs in the top bit of three units: d is 0x64 and becomes 0x8064. The
  // literal is split after each escape because a following e would be read as another hexadecimal
  // digit.
  EXPECT_NE(hash(u"abcdefgh"), hash(u"abc\x8064"
                                    u"e\x8066"
                                    u"g\x8068"));
}

TEST(Plinth, AnswersWrongArgumentsWithNothing) {
  const auto text = Make("abc");
  // The first entry alone is a valid list. The hole counts once the length is 2.
  const PLTypeRef holes[] = {text, nullptr};
  EXPECT_FALSE(PLStringCreateWithUTF8(nullptr));
  // The first byte of a character of two bytes, with nothing after it.
  EXPECT_FALSE(PLStringCreateWithUTF8("\xC3"));
  EXPECT_FALSE(PLStringCreateWithUTF16(nullptr, 1));
  EXPECT_FALSE(PLArrayCreate(holes, 2));
  EXPECT_FALSE(PLArrayCreate(holes, -1));
  EXPECT_FALSE(PLDictionaryCreate(holes, nullptr, 1));
  EXPECT_FALSE(PLArrayGetValueAtIndex(PLAdopt(PLArrayCreate(holes, 1)), 1));
  // The cast hides a string from the compiler, so the type has to be checked at run time.
  EXPECT_FALSE(PLDictionaryGetValue(PLDictionaryRef(PLTypeRef(text)), text));  // no dictionary at all
  EXPECT_EQ(PLStringGetLength(nullptr), 0);
  // A space is refused in the text of a URL, although a plain path may have one.
  EXPECT_FALSE(PLURLCreateWithString(Make("a b")));
  EXPECT_FALSE(PLAttributedStringCreate(nullptr, nullptr));

  const auto fixed = PLAdopt(PLAttributedStringCreate(text, nullptr));
  // The text has the indices 0 to 2, and its length is no index.
  EXPECT_FALSE(PLAttributedStringGetAttributes(fixed, 3));
  EXPECT_FALSE(PLAttributedStringSetAttribute(fixed, {0, 1}, text, text));
  const auto changing = PLAdopt(PLAttributedStringCreateMutableCopy(fixed));
  // One range ends at 4 in a text of 3, one starts before it, and the last would overflow if start
  // and length were added to check it.
  for (const PLRange range : {PLRange{2, 2}, PLRange{-1, 1}, PLRange{1, INT64_MAX}}) {
    EXPECT_FALSE(PLAttributedStringSetAttribute(changing, range, text, text));
    EXPECT_FALSE(PLAttributedStringReplace(changing, range, text));
  }
  // The refused changes must leave no trace in the copy.
  EXPECT_TRUE(PLEqual(fixed, changing));
}

TEST(Plinth, NeighboursThatBecomeAlikeAreOneStretch) {
  const auto bold = Make("bold"), red = Make("red"), yes = Make("yes");
  // Covers the whole text from the start, so the tests begin with one stretch of 6 that has
  // attributes already.
  const PLTypeRef name = bold, value = yes;
  const auto attributes = PLAdopt(PLDictionaryCreate(&name, &value, 1));
  struct Change {
    PLRange range;
    PLTypeRef name, value;
  };
  // Ranges are start and length, and a null value removes the name. In the eighth case, index 0
  // has yes and 1 to 2 have bold; clearing 0 to 2 makes them equal to the rest, so both seams must
  // go and the stretch is {0, 6}. The last case shows that dictionaries as values do not join,
  // even when they are the same one.
  const struct {
    std::vector<Change> changes;
    PLRange stretch;  // that holds index 2
    const char* why;
  } kCases[] = {
      {{{{1, 2}, red, yes}}, {1, 2}, "a change"},
      {{{{1, 2}, red, yes}, {{1, 2}, red, nullptr}}, {0, 6}, "taken back"},
      {{{{1, 1}, red, yes}, {{2, 1}, red, yes}}, {1, 2}, "made in two steps"},
      {{{{1, 1}, red, yes}, {{3, 1}, red, yes}, {{0, 6}, red, nullptr}}, {0, 6}, "taken back everywhere"},
      {{{{0, 2}, red, yes}, {{0, 6}, red, nullptr}}, {0, 6}, "taken back from the whole text"},
      {{{{0, 1}, red, yes}, {{1, 5}, red, yes}, {{2, 1}, red, yes}}, {0, 6}, "made twice"},
      {{{{0, 2}, red, yes}, {{1, 2}, red, bold}, {{0, 6}, red, nullptr}},
       {0, 6},
       "taken back everywhere where two met"},
      {{{{0, 2}, red, yes}, {{1, 2}, red, bold}, {{0, 3}, red, nullptr}},
       {0, 6},
       "taken back from two that met"},
      {{{{1, 1}, red, yes}, {{3, 1}, red, yes}, {{2, 1}, red, yes}}, {1, 3}, "made where both sides are"},
      {{{{2, 1}, red, attributes}, {{3, 1}, red, attributes}}, {2, 1}, "a dictionary is for a whole stretch"},
  };
  for (const auto& [changes, expected, why] : kCases) {
    const auto text = PLAdopt(PLAttributedStringCreateMutable(Make("office"), attributes));
    for (const auto& [range, name, value] : changes)
      PLAttributedStringSetAttribute(text, range, PLStringRef(name), value);
    PLRange stretch;
    PLAttributedStringGetAttributes(text, 2, &stretch);
    EXPECT_EQ(stretch, expected) << why;
  }
}

// Many small changes, made likewise to a plain list with a value for each character.
TEST(Plinth, AttributesStayWithTheirCharacters) {
  // The fixed seed gives the same steps in each run, so a step named in a failure can be reached
  // again.
  std::mt19937 random(1);
  // Includes the last value. For 0 it divides by 1 and gives 0, which keeps it valid while the
  // text is empty.
  const auto upTo = [&](PLIndex last) { return PLIndex(random() % uint64_t(last + 1)); };
  const auto name = Make("mark");
  const auto text = PLAdopt(PLAttributedStringCreateMutable(Make(""), nullptr));
  std::vector<int64_t> marks;  // 0: none
  for (int step = 0; step < 3000; ++step) {
    const PLIndex start = upTo(PLIndex(marks.size())), length = upTo(PLIndex(marks.size()) - start);
    const auto first = marks.begin() + start, last = first + length;
    if (random() % 2) {
      // No mark is set by passing null, which takes the attribute away.
      const int64_t mark = upTo(3);
      const auto value = mark ? PLAdopt(PLNumberCreateWithInteger(mark)) : nullptr;
      ASSERT_TRUE(PLAttributedStringSetAttribute(text, {start, length}, name, value));
      std::fill(first, last, mark);
    } else {
      // From 40 characters on, less is added at a time, which holds back the growth of the text
      // and the time for the checks below.
      const auto added = Make(std::string(size_t(upTo(marks.size() < 40 ? 6 : 2)), 'x').c_str());
      // New text takes the mark of the first character it replaces, or else of the one before it,
      // or at the very start of the one after. With marks 1 2 3, two characters put over the last
      // two give 1 2 2, and an insertion at 1 takes 1. It is read before the erasure, which
      // invalidates the iterators.
      const int64_t mark = length > 0 ? *first : start > 0 ? first[-1] : marks.empty() ? 0 : *first;
      ASSERT_TRUE(PLAttributedStringReplace(text, {start, length}, added));
      marks.insert(marks.erase(first, last), size_t(PLStringGetLength(added)), mark);
    }
    ASSERT_EQ(PLAttributedStringGetLength(text), PLIndex(marks.size()));
    for (PLIndex i = 0; i < PLIndex(marks.size()); ++i) {
      // Where there is no attribute the number is null and must read as 0, the entry for no mark.
      ASSERT_EQ(PLNumberGetInteger(PLNumberRef(PLAttributedStringGetAttribute(text, i, name))),
                marks[size_t(i)])
          << step;
      PLRange stretch;
      PLAttributedStringGetAttributes(text, i, &stretch);
      ASSERT_TRUE(stretch.contains(i) && stretch.isWithin(PLIndex(marks.size())));
    }
  }
}

}  // namespace
