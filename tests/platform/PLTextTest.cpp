/*
 * Tries the text functions: comparing, searching, changing case, splitting and joining, and
 * finding character clusters and paragraphs. Positions and lengths are counted in UTF-16 units, so
 * an emoji or a letter with a separate mark takes more than one. Most tests walk a table of cases.
 * The clusters are also compared with those of ICU over a long random text, and checked for giving
 * one answer from wherever a lookup starts. One test reads from several threads while the
 * preferred languages change and the threads end.
 */
#include <gtest/gtest.h>
#include <pthread.h>
#include <unicode/ubrk.h>

#include <random>
#include <thread>
#include <vector>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLText.h"

namespace {

constexpr uint32_t kCase = kPLCompareCaseInsensitive, kMarks = kPLCompareDiacriticInsensitive,
                   kNumbers = kPLCompareNumerically, kLocal = kPLCompareLocalized,
                   kBack = kPLCompareBackwards, kAnchor = kPLCompareAnchored;

TPLRef<PLString> Make(std::u16string_view text) { return PLString::Make(text); }
std::string Text(const TPLRef<PLString>& string) { return string ? string->utf8() : "(null)"; }

TEST(Text, IsCompared) {
  // By plain units 'F' comes before 'f' and "z" before "é", while the localized order turns both
  // round. Numbers count as a whole only on request: "Fam 9" precedes "fam 10" since 9 is less
  // than 10, but without that option '9' is compared with '1' and comes after.
  const struct {
    const char16_t *a, *b;
    uint32_t options;
    int order;
  } cases[] = {
      {u"Fam 9", u"fam 10", kCase | kLocal | kNumbers, -1},
      {u"Fam 9", u"fam 10", kCase | kLocal, 1},
      {u"Fam 10", u"fam 10", kCase | kLocal | kNumbers, 0},
      {u"Fam 10", u"fam 10", kLocal, 1},
      {u"Fam 10", u"fam 10", 0, -1},
      {u"zebra", u"\u00E9tude", kLocal, 1},
      {u"zebra", u"\u00E9tude", 0, -1},
      {u"e\u0301", u"\u00E9", kLocal, 0},
      {u"\u00C9tude", u"etude", kCase, 1},
      {u"\u00C9tude", u"etude", kCase | kMarks, 0},
      {u"\u00C9tude", u"etude", kMarks, 1},
      {u"", u"a", kLocal, -1},
  };
  // Only the sign of the result is compared, not its size.
  const auto sign = [](int order) { return (order > 0) - (order < 0); };
  for (const auto& c : cases) {
    const auto a = Make(c.a), b = Make(c.b);
    EXPECT_EQ(sign(PLStringCompare(a, b, c.options)), c.order)
        << Text(a) << " " << Text(b) << " " << c.options;
    // Swapping the sides must turn the order round, which also catches an option applied to one
    // side only.
    EXPECT_EQ(sign(PLStringCompare(b, a, c.options)), -c.order)
        << Text(b) << " " << Text(a) << " " << c.options;
  }
  // Null sorts before the empty string instead of being equal to it.
  EXPECT_LT(PLStringCompare(nullptr, PLSTR(""), 0), 0);

  // Swedish has its "ö" after "z"; the collators kept for a thread must notice.
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("sv-SE")}));
  EXPECT_GT(PLStringCompare(PLSTR("\u00F6"), PLSTR("z"), kLocal), 0);
  // German keeps "ö" next to "o", so the same comparison now gives the opposite answer.
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("de")}));
  EXPECT_LT(PLStringCompare(PLSTR("\u00F6"), PLSTR("z"), kLocal), 0);
}

TEST(Text, IsFoundWhereItOccurs) {
  // The range found lies in the searched text, and its length may differ from that of the text
  // sought: "SS" matches the single "ß" at {4, 1}, and "CAFÉ" matches five units when the mark
  // stands apart. A lone mark sought with marks ignored leaves nothing to look for, and like empty
  // text it is not found.
  const struct {
    const char16_t *in, *text;
    uint32_t options;
    PLRange found;
  } cases[] = {
      {u"a-b-c", u"-", 0, {1, 1}},
      {u"a-b-c", u"-", kBack, {3, 1}},
      {u"a-b-c", u"b", kAnchor, {-1, 0}},
      {u"a-b-c", u"-c", kAnchor | kBack, {3, 2}},
      {u"Caf\u00E9 Noir", u"cafe", kCase | kMarks, {0, 4}},
      {u"Cafe\u0301 Noir", u"CAF\u00C9", kCase | kMarks | kAnchor, {0, 5}},  // with its mark
      {u"Cafe\u0301 Noir", u"noir", kCase | kAnchor | kBack, {6, 4}},
      {u"Cafe\u0301", u"e", kMarks | kBack | kAnchor, {3, 2}},
      {u"Stra\u00DFe", u"SS", kCase, {4, 1}},
      {u"Stra\u00DFe", u"S", kCase | kBack, {0, 1}},  // half of a character is no match
      {u"\U00010400x", u"\U00010428", kCase, {0, 2}},
      {u"abc", u"\u0301", kMarks, {-1, 0}},
      {u"abc", u"", kCase, {-1, 0}},
      {u"abc", u"abcd", kCase | kAnchor | kBack, {-1, 0}},
  };
  for (const auto& c : cases) {
    const auto in = Make(c.in);
    EXPECT_EQ(PLStringFind(in, c.text, {0, in->length()}, c.options), c.found)
        << Text(in) << " " << Text(Make(c.text));
  }
  // The match at 0 begins before the range, so the second one is found. Its location counts from
  // the start of the string, not of the range, and is therefore 2 and not 1.
  EXPECT_EQ(PLStringFind(PLSTR("abab"), u"ab", {1, 3}, 0), (PLRange{2, 2}));
  // None of these ranges fits into four units: one starts below zero, one is too long, one starts
  // past the end, and in the last one the sum of location and length would overflow. Each gives no
  // match.
  for (const PLRange range : {PLRange{-1, 2}, PLRange{0, 5}, PLRange{5, 0}, PLRange{1, INT64_MAX}}) {
    EXPECT_EQ(PLStringFind(PLSTR("abab"), u"a", range, 0).location, kPLNotFound);
  }
}

TEST(Text, FindsCharactersOfASet) {
  const auto set = PLCharacterSet::MakePattern(u"[0-9\U0001F600]");
  // The emoji takes units 1 and 2, so 'b' is at 3, the digit at 4 and 'c' at 5.
  const PLString* text = PLSTR("a\U0001F600b1c");
  EXPECT_EQ(PLStringFindCharacterFromSet(text, set, {0, 6}, 0), (PLRange{1, 2}));
  EXPECT_EQ(PLStringFindCharacterFromSet(text, set, {0, 6}, kBack), (PLRange{4, 1}));
  // The range ends before the digit, so the search passes over 'b' back to the emoji and gives
  // both of its units.
  EXPECT_EQ(PLStringFindCharacterFromSet(text, set, {0, 4}, kBack), (PLRange{1, 2}));
  // Anchored backwards, the match must end where the range ends, and the emoji does end at 3.
  EXPECT_EQ(PLStringFindCharacterFromSet(text, set, {0, 3}, kBack | kAnchor), (PLRange{1, 2}));
  EXPECT_EQ(PLStringFindCharacterFromSet(text, set, {0, 6}, kAnchor).location, kPLNotFound);
  // The range starts at the emoji's second half, which does not count as the character, and holds
  // only 'b' besides.
  EXPECT_EQ(PLStringFindCharacterFromSet(text, set, {2, 2}, 0).location, kPLNotFound);
}

TEST(Text, ChangesItsCaseByLanguage) {
  // Turkish pairs "I" with the dotless "ı", which the default rules would not do.
  EXPECT_EQ(PLStringLowercase(PLSTR("ILIK"), PLSTR("tr"))->view(), u"\u0131l\u0131k");
  EXPECT_EQ(Text(PLStringLowercase(PLSTR("ABC"), nullptr)), "abc");
  EXPECT_EQ(Text(PLStringCapitalize(PLSTR("old WORLD"), nullptr)), "Old World");
  // Dutch treats "ij" at the start of a word as one letter, so both parts are raised.
  EXPECT_EQ(PLStringCapitalize(PLSTR("ijs"), PLSTR("nl"))->view(), u"IJs");
  EXPECT_EQ(Text(PLStringFoldCase(PLSTR("Stra\u00DFe"))), "strasse");
  const std::u16string grows(1000, u'\u0390');  // three units each when folded
  // The result is three times as long as the input, so room measured by the input would not hold
  // it.
  EXPECT_EQ(PLStringFoldCase(Make(grows))->length(), 3000);
}

TEST(Text, IsSplitJoinedAndReplaced) {
  const auto pieces = PLStringSplit(PLSTR("a;;b;"), u";");
  // An empty piece is kept between two separators and after the last one: "a", "", "b" and "".
  // Joining them therefore gives back each separator.
  EXPECT_EQ(pieces->count(), 4);
  EXPECT_EQ(Text(PLStringJoin(pieces, u"--")), "a----b--");
  // An empty separator splits nothing, and the whole text is the only piece.
  EXPECT_EQ(PLStringSplit(PLSTR("abc"), u"")->count(), 1);
  EXPECT_EQ(Text(PLStringReplaceAll(PLSTR("a;b;;"), u";", u"/")), "a/b//");
  // Matches are taken from left to right and what was put in is not searched again: the first two
  // letters become "a", the third stays, and "aa" is the result. Starting over would have shrunk
  // it to "a".
  EXPECT_EQ(Text(PLStringReplaceAll(PLSTR("aaa"), u"aa", u"a")), "aa");
  const auto same = PLString::MakeASCII("same");
  // With nothing to replace, the same string object comes back and not a copy.
  EXPECT_EQ(PLStringReplaceAll(same, u";", u"/"), same);
  // The prefix ends at the first character outside ASCII, although another ASCII letter follows.
  EXPECT_EQ(PLStringASCIIPrefix(PLSTR("ab\u00E9c")), "ab");
}

TEST(Text, FallsIntoClusters) {
  using enum PLStringCharacterClusterType;
  const struct {
    const char16_t* text;
    PLIndex index;
    PLStringCharacterClusterType type;
    PLRange cluster;
  } cases[] = {
      {u"abc", 1, Grapheme, {1, 1}},
      {u"a\r\nb", 2, ComposedCharacter, {1, 2}},
      {u"ae\u0301b", 1, ComposedCharacter, {1, 2}},
      {u"ae\u0301b", 2, CursorMovement, {1, 2}},
      {u"a\u0301e\u0301\u0323b", 3, Grapheme, {2, 3}},
      {u"\u0301\u0323b", 1, Grapheme, {0, 2}},
      {u"\n\u0301", 1, Grapheme, {1, 1}},
      {u"\u0600a\u0301", 2, Grapheme, {0, 3}},
      {u"\u0915\u094D\u0937\u093F", 3, Grapheme, {0, 4}},  // a conjunct
      {u"\u0915\u094D\u0937\u093F", 0, Grapheme, {0, 4}},
      {u"\U0001F600b", 1, CursorMovement, {0, 2}},
      {u"\U0001F468\u200D\U0001F469x", 3, ComposedCharacter, {0, 5}},
      {u"ന്\u200Dപ", 1, ComposedCharacter, {0, 3}},  // a chillu
      {u"ന്\u200Dപ", 3, ComposedCharacter, {3, 1}},
      {u"ပညာရေး", 2, ComposedCharacter, {1, 2}},  // a vowel at which a cursor stops
      {u"ပညာရေး", 2, CursorMovement, {2, 1}},
      {u"\n\u102C", 1, ComposedCharacter, {1, 1}},
      {u"ក្ស្ត្រ", 5, ComposedCharacter, {0, 7}},  // subscripts
      {u"ಕನ್ನಡ", 1, ComposedCharacter, {1, 3}},
      {u"ක්‍රම", 0, ComposedCharacter, {0, 4}},
      {u"ක්රම", 0, ComposedCharacter, {0, 2}},  // a virama that is seen
      {u"க்க", 0, ComposedCharacter, {0, 2}},
      {u"\u0645\u06CC\u200C\u062E", 1, ComposedCharacter, {1, 2}},  // the non-joiner belongs to it
      {u"\u0645\u06CC\u200C\u062E", 1, CursorMovement, {1, 1}},     // but stops a cursor
      {u"\u0645\u06CC\u200C\u062E", 2, CursorMovement, {2, 1}},
      {u"a\u200C\u0301b", 2, CursorMovement, {1, 2}},
      {u"abc", 3, Grapheme, {kPLNotFound, 0}},
      {u"abc", -1, Grapheme, {kPLNotFound, 0}},
  };
  for (const auto& c : cases) {
    const auto text = Make(c.text);
    EXPECT_EQ(PLStringGetRangeOfCharacterClusterAtIndex(text, c.index, c.type), c.cluster)
        << Text(text) << " " << c.index;
  }
}

// Most clusters are found without ICU, or by giving it only a few units.
TEST(Text, HasTheClustersThatICUFindsInTheWholeText) {
  const std::u16string_view pieces[] = {u"a",          u"\u0915",    u"\u0915", u"\u094D", u"\u093F",
                                        u"\u1780",     u"\u17D2",    u"\u0301", u"\u200D", u"\u00A9",
                                        u"\u0600",     u"\r",        u"\n",     u"\u1100", u"\u1161",
                                        u"\U0001F1E9", u"\U0001F469"};
  // Keeps its default seed, so each run builds the same text and a failure can be repeated.
  std::minstd_rand random;
  std::u16string text;
  while (text.size() < 20'000) text += pieces[random() % std::size(pieces)];
  const auto string = PLString::Make(text);
  UErrorCode status = U_ZERO_ERROR;
  // The iterator reads the text in place, so the text must stay unchanged and alive until the loop
  // is done.
  const icu::LocalUBreakIteratorPointer whole(
      ubrk_open(UBRK_CHARACTER, "", text.data(), int32_t(text.size()), &status));
  ASSERT_TRUE(U_SUCCESS(status));
  // Each step gives the next boundary, and the units between two boundaries form one cluster. A
  // lookup at each of these units must return that whole range.
  for (PLIndex start = 0, end; (end = ubrk_next(whole.getAlias())) != UBRK_DONE; start = end) {
    for (PLIndex i = start; i < end; ++i)
      ASSERT_EQ(PLStringGetRangeOfCharacterClusterAtIndex(string, i, PLStringCharacterClusterType::Grapheme),
                (PLRange{start, end - start}))
          << i;
  }
}

TEST(Text, FallsIntoTheSameClustersWhereverOneLooks) {
  // Repeats of these run together or depend on what came before: flags pair up from the start of
  // their run, and joiners and Khmer signs tie neighbours to each other. A lookup deep inside must
  // still agree with one made near the start. The test asks for agreement and does not say which
  // clusters are right.
  for (const char16_t* const piece : {u"\U0001F1E9\U0001F1EA", u"\U0001F469\u200D", u"ក្"}) {
    std::u16string text = u"x";
    while (text.size() < 20'000) text += piece;
    const auto string = PLString::Make(text);
    const auto clusterAt = [&](PLIndex index) {
      return PLStringGetRangeOfCharacterClusterAtIndex(string, index,
                                                       PLStringCharacterClusterType::ComposedCharacter);
    };
    for (PLIndex start = 0; start < string->length(); start = clusterAt(start).end()) {
      // A cluster must not begin with the second half of a surrogate pair.
      ASSERT_FALSE(U16_IS_TRAIL(text[size_t(start)])) << start;
      for (PLIndex i = start; i < clusterAt(start).end(); ++i) ASSERT_EQ(clusterAt(i), clusterAt(start)) << i;
    }
  }
}

TEST(Text, IsReadByManyThreadsAndWhileTheyEnd) {
  static const PLString* const text = PLSTR("ae\u0301b");
  // Uses both a cluster and a localized comparison, so that the data kept for a thread by either
  // one comes into play. It is static so that the key's destructor, a plain function, can call it.
  static const auto read = [] {
    return PLStringGetRangeOfCharacterClusterAtIndex(text, 2, PLStringCharacterClusterType::Grapheme)
                   .length == 2 &&
           PLStringCompare(text, PLSTR("B"), kCase | kLocal) < 0;
  };
  // Must run before the key below is created, so that the text functions have made their own keys
  // first.
  ASSERT_TRUE(read());
  pthread_key_t key;  // freed after the text functions' own, since it is younger
  // The destructor runs as a thread ends and reads once more, at a time when the text functions
  // may already have freed what they kept for that thread. They must then still answer rightly.
  ASSERT_EQ(pthread_key_create(&key, [](void* right) { *static_cast<int*>(right) += read(); }), 0);
  int right[4] = {};
  std::vector<std::thread> threads;
  for (int& count : right) {
    threads.emplace_back([&count, key] {
      // A destructor is called only for a value that is not null, so without this line the last
      // read would not happen.
      pthread_setspecific(key, &count);
      for (int i = 0; i < 100; ++i) {
        count += read();
        // Changes the language halfway through, while the other threads may be comparing by it.
        if (i == 50) PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("fr")}));
      }
    });
  }
  // Joining also waits for the key's destructors. Only then may the key be deleted and the counts
  // be read.
  for (std::thread& thread : threads) thread.join();
  pthread_key_delete(key);
  // A hundred reads in the loop and one from the destructor.
  for (int count : right) EXPECT_EQ(count, 101);
}

TEST(Text, FallsIntoParagraphs) {
  // Paragraphs begin at 0, 3, 7 and 10, and the length is 15. The line separator at 12 ends no
  // paragraph, so the last one runs from 10 to the end.
  const PLString* text = PLSTR("ab\ncd\r\nef\u2029gh\u2028i\n");
  // The bounds cover the paragraphs that the range touches, and the end of contents leaves out the
  // last separator. {1, 3} reaches unit 3 and so ends at 7, with contents up to 5, since "\r\n"
  // counts as one separator; {6, 0}, between its two halves, still lies in that paragraph. At 15,
  // after the final newline, there is an empty one.
  const struct {
    PLRange range;
    PLIndex start, end, endOfContents;
  } cases[] = {
      {{0, 0}, 0, 3, 2},     {{1, 2}, 0, 3, 2},    {{1, 3}, 0, 7, 5},  {{3, 0}, 3, 7, 5},
      {{6, 0}, 3, 7, 5},     {{6, 1}, 3, 7, 5},    {{7, 1}, 7, 10, 9}, {{11, 1}, 10, 15, 14},
      {{15, 0}, 15, 15, 15}, {{0, 15}, 0, 15, 14},
  };
  for (const auto& c : cases) {
    const PLParagraphBounds bounds = PLStringGetParagraphBounds(text, c.range);
    EXPECT_EQ(bounds.start, c.start) << c.range.location;
    EXPECT_EQ(bounds.end, c.end) << c.range.location;
    EXPECT_EQ(bounds.endOfContents, c.endOfContents) << c.range.location;
  }
}

}  // namespace
