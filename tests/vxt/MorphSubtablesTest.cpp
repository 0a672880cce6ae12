// The five types of 'morx' subtables. Each case is shaped as one run, as a run for each letter, and as the
// glyphs of a client.
#include <gmock/gmock.h>

#include "shaping/TShapingEngine.h"
#include "support/MorphTables.h"

namespace {

using namespace morx;

// In glyphs a '.' stands for a deleted glyph. The text is in logical order, so for right-to-left
// cases the expected glyphs run the other way.
struct Case {
  Subtable subtable;
  std::string text, glyphs;  // these from left to right
  const char* why;
  bool isRightToLeft = false;
};

// A line may drop runs of nothing but deleted glyphs.
std::string Seen(std::string glyphs) {
  std::erase(glyphs, '.');
  return glyphs;
}

// The order of the steps matters: splitting changes the text itself, so the single run has to be
// shaped before it. Deleted glyphs are compared exactly in the first two ways and left out in the
// third. Messages are gathered over all cases, and even a case with a broken subtable must not
// cause one.
void Check(const std::vector<Case>& cases) {
  const Messages messages;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    const auto font = FontWith({c.subtable});
    font->object.InitShapingGlyphs();  // as lines do
    EXPECT_EQ(ShapedForClient(font, c.text, c.isRightToLeft), c.glyphs);
    const auto text = TextIn(font, c.text);
    EXPECT_EQ(Shaped(text, c.isRightToLeft), c.glyphs);
    SplitIntoRuns(*text, 1);
    EXPECT_EQ(Seen(Shaped(text, c.isRightToLeft)), Seen(c.glyphs));
  }
  EXPECT_THAT(messages, testing::IsEmpty());
}

// Two kinds of subtable use the same bit: it marks the first glyph of a rearrangement, and sets
// the mark elsewhere. The low four bits of a rearrangement's flags are the verb.
constexpr int kMarkFirst = 0x8000, kMarkLast = 0x2000, kSetMark = 0x8000;

TEST(MorphSubtables, RearrangeByEveryVerb) {
  // The position in this list is the verb. Verb 0 changes nothing, verb 1 moves a behind the rest,
  // and verb 3 exchanges a and d. The p and q lie outside the marks and have to stay where they
  // are.
  const char* const kResults[] = {"abxycd", "bxycda", "dabxyc", "dbxyca", "xycdab", "xycdba",
                                  "cdabxy", "dcabxy", "cdbxya", "dcbxya", "dxycab", "dxycba",
                                  "cdxyab", "cdxyba", "dcxyab", "dcxyba"};
  for (int verb = 0; verb < 16; ++verb) {
    SCOPED_TRACE(verb);
    const std::string result = std::string("p") + kResults[verb] + "q";
    const auto forward = Rearrangement({{0, "a", 0, kMarkFirst}, {0, "d", 0, kMarkLast | verb}});
    // Read from the end, d is met first, so the two letters exchange their marks. The outcome has
    // to be the same as forward. The right-to-left text is the reverse of the other, so its glyphs
    // also start out as "pabxycdq".
    const auto backward = Rearrangement({{0, "d", 0, kMarkFirst}, {0, "a", 0, kMarkLast | verb}});
    Check({{forward, "pabxycdq", result, "forward"},
           {backward.With(kDescending), "pabxycdq", result, "backward"},
           {forward, "qdcyxbap", result, "right to left", true}});
  }
}

TEST(MorphSubtables, RearrangeAtTheEdges) {
  const Rule first{0, "a", 0, kMarkFirst};
  // In "adabcd" the first span is only "ad", too short for a verb that moves two glyphs at each
  // end. The "abcd" after it stays unchanged too, because the pass is over. In "dxae" the last
  // mark lies before the first, so the verb has nothing to work on.
  Check({
      {Rearrangement({first, {0, "d", 0, kMarkLast | 15}}), "abcd", "dcba", "nothing between the ends"},
      {Rearrangement({first, {0, "d", 0, kMarkLast | 12}}), "adabcd", "adabcd",
       "too short a span ends the pass"},
      {Rearrangement({first, {0, "d", 0, kMarkLast}, {0, "e", 0, 1}}), "dxae", "dxae", "marks out of order"},
      {Rearrangement({first, {0, "$", 0, kMarkLast | 1}}), "xabc", "xbca",
       "the end of the text marks the last"},
      {Rearrangement({{0, "d", 0, kMarkLast | 2}}), "xydz", "dxyz", "an unset mark is at the start"},
  });
}

TEST(MorphSubtables, SubstituteInContext) {
  // A rule names a state, its letters, the next state and the flags, then a lookup for the mark
  // and one for the current glyph. Here a is marked, and a b right after it changes both. In
  // "abxbaxb" only the first pair matches, since x leads back to the start.
  const Rules pair = {{0, "a", 2, kSetMark}, {2, "b", 0, 0, 0, 1}};
  const auto both = Contextual(pair, {"aA", "bB"});
  // "abxba" reads the same from both ends, so the result shows only where the pass began: "ABxba"
  // is from the left and "abxBA" from the right. In "xaaabx" each further a is read again from the
  // starting state, so the mark ends up on the last one, next to b.
  Check({
      {both, "abxbaxb", "ABxbaxb", "the mark and the current glyph"},
      {Contextual({pair[0], pair[1], {2, "a", 0, kDontAdvance}}, {"aA", "bB"}), "xaaabx", "xaaABx",
       "a match that fails begins again at the same glyph"},
      {both.With(kDescending), "abxba", "abxBA", "backward"},
      {both, "abxba", "ABxba", "right to left, the glyphs are still read from the left", true},
      {both.With(kLogical), "abxba", "abxBA", "in the order of the text", true},
      {both.With(kLogical | kDescending), "abxba", "ABxba", "against it", true},
      {both.With(kLogical), "abxba", "ABxba", "the order of left-to-right text"},
      {Contextual(pair, {"a.", "b?"}), "ab", ".b", "0xFFFF deletes, 0 changes nothing"},
      {Contextual({{0, "a", 0, 0, 0, 1}}, {"aA", "AB"}), "a", "B",
       "an unset mark is the first glyph, and goes first"},
      {Contextual({{0, "a", 2, kSetMark}, {2, "$", 0, 0, kNone, 0}}, {"aA"}), "axa", "axA",
       "at the end of the text"},
      {Contextual({{0, "a", 2, 0}, {2, "$", 0, 0, 0, 0}}, {"aA"}), "axa", "axa",
       "the end changes nothing without a mark"},
      {Contextual({{0, "*", 0, kSetMark}, {0, "$", 0, 0, kNone, 0}}, {"xX"}), "xx", "xX",
       "in a text without a glyph that has a class"},
      {Contextual({{0, "*", 0, 0, kNone, 0}}, {"xX"}), "xx", "XX", "or at such a glyph"},
      {Contextual({{0, "*", 2, 0}, {2, "*", 3, 0}, {3, "*", 0, 0, kNone, 0}}, {"xX"}), "xxx", "xxX",
       "or at a later one"},
      {Contextual({{0, "abc", 0, kDontAdvance, kNone, 0}}, {"abbcca"}), "ax", "bx",
       "a circle is left after one round"},
      {Contextual({{0, "a", 0, 0, kNone, 0}, {0, "b", 0, 0, kNone, 900}}, {"aA"}), "aba", "Aba",
       "no such lookup"},
      {Contextual({{0, "a", 0, 0, kNone, 0}, {0, "b", kNoSuchState, 0}}, {"aA"}), "aba", "Aba",
       "no such state"},
      {Noncontextual("aAb.c?"), "abcxa", "A.cxA", "without a context"},
      {Noncontextual("aA").With(kDescending), "ax", "xA", "right to left", true},
      {Noncontextual("aA").With(kVertical), "a", "a", "for vertical text"},
      {Noncontextual("aA").With(kVertical | kAnyOrientation), "a", "A", "for any text"},
  });
}

TEST(MorphSubtables, PassOverDeletedGlyphs) {
  // The first subtable deletes each x before the second runs. An a then has to find its b, or the
  // end of the text, across the gap: the first and the last a change. The middle one is followed
  // by y and stays.
  const auto font =
      FontWith({Noncontextual("x."), Contextual({{0, "a", 2, kSetMark}, {2, "b$", 0, 0, 0, kNone}}, {"aA"})});
  EXPECT_EQ(Shaped(TextIn(font, "xaxbayax")), ".A.bayA.");
  EXPECT_EQ(ShapedForClient(font, "xaxbayax"), ".A.bayA.");
}

constexpr int kPush = 0x8000, kAct = 0x2000;
// Flags in the upper two bits of a ligature action: one ends the list, the other stores a ligature
// and goes on. The remaining 30 bits are a signed offset to the glyph.
constexpr uint32_t kLast = 0x80000000, kStore = 0x40000000;

TEST(MorphSubtables, FormLigatures) {
  // The actions take glyphs off the stack and add up their components, where f counts 1 and i
  // counts 0. After "ffi" the list starts at action 0 and takes three glyphs, which makes 2, the
  // ligature B. After "fi" it starts at action 1 and takes two, which makes 1, the ligature A. An
  // m keeps the state without being pushed, so it stays between them.
  const auto ffi = Ligatures({{0, "f", 2, kPush},
                              {2, "f", 3, kPush},
                              {2, "i", 0, kPush | kAct, 1},
                              {3, "i", 0, kPush | kAct, 0},
                              {2, "m", 2, 0}},
                             {0, 0, kLast | kStore}, {{'f', 1}}, "?AB");
  // Each ligature is a component of the next. "ab" adds up to 0 and gives A; A counts 1 and gives
  // B with the next b; B counts 2 and gives C.
  const auto chained =
      Ligatures({{0, "a", 2, kPush}, {2, "b", 2, kPush | kAct, 0}}, {0, kLast}, {{'A', 1}, {'B', 2}}, "ABC");
  // For "abcd", d and c add up to 1 and store A in the place of c. The sum is not reset, so b and
  // a bring it to 2, and B goes to the place of a.
  const auto two = Ligatures({{0, "abc", 0, kPush}, {0, "d", 0, kPush | kAct, 0}}, {0, kStore, 0, kLast},
                             {{'c', 1}, {'a', 1}}, "?AB");
  const Rules pushAll = {{0, "a", 0, kPush}, {0, "b", 0, kPush | kAct, 0}};
  const auto three = Ligatures(pushAll, {0, 0, kLast}, {}, "A");
  // All 30 bits of the offset are set, which is -1. The action for b therefore reads the component
  // entry of the glyph before it, the same one that a reads, and 1 + 1 gives B.
  const uint32_t minusOne = 0x3FFFFFFF;
  // Together with "aab" this makes 130 pushes. The three latest glyphs still have to form the
  // ligature.
  const std::string many(127, 'a');
  // Lists that cannot be carried out leave the text alone: a sum of 500 without such a ligature,
  // 200 actions none of which is the last, or an action before anything was pushed.
  Check({
      {ffi, "xffifi", "xB..A.", "of three and of two"},
      {ffi, "fmi", "Am.", "around a glyph that is no component"},
      {ffi.With(kDescending), "iffx", "B..x", "backward, the ligature is still first in the text"},
      {ffi.With(kLogical), "ffix", "x..B", "right to left", true},
      {ffi, "iffx", "x..B", "right to left, read from the left", true},
      {chained, "abbb", "C...", "a ligature stays on the stack"},
      {chained.With(kDescending), "bbba", "C...", "backward too"},
      {two, "abcd", "B.A.", "two in one action; the index goes on counting"},
      {Ligatures({{0, "abc", 0, kPush}, {0, "d", 0, kPush | kAct, 0}, {0, "e", 0, kPush | kAct, 4}},
                 {0, kStore, 0, kLast, 0, kLast}, {{'c', 1}, {'a', 1}, {'A', 3}}, "?ABC"),
       "abcde", "B.C..", "the one that was stored first is on top of the stack"},
      {Ligatures(pushAll, {minusOne, kLast}, {{Letter(Glyph('b') - 1), 1}}, "?AB"), "ab", "B.",
       "a negative offset"},
      {three, many + "aab", many + "A..", "the stack runs over"},
      {Ligatures(pushAll, {kStore, kStore, kLast}, {{'a', 1}, {'A', 1}}, "ABC"), "ab", "BC",
       "it runs under, to its highest slot"},
      {Ligatures({{0, "ab", 0, kPush}, {0, "c", 0, kAct, 0}}, {0, kStore, kLast}, {}, "A"), "abc", "AAc",
       "and stores in the place of a component"},
      {Ligatures({{0, "a", 0, kAct, 0}}, {kLast}, {}, "A"), "aa", "aa", "nothing was ever pushed"},
      {Ligatures(pushAll, {0, kLast}, {{'b', 500}}, "A"), "ab", "ab", "no such ligature"},
      {Ligatures(pushAll, std::vector<uint32_t>(200, 0), {}, "A"), "ab", "ab", "actions without an end"},
  });
}

// The counts share a word with the flags: the current glyph's count is shifted by 5 and the mark's
// is in the lowest bits. So kTwoAtCurrent | 1 asks for two glyphs at the current one and one at
// the mark.
constexpr int kCurrentBefore = 0x0800, kMarkedBefore = 0x0400, kTwoAtCurrent = 2 << 5, kTwoAtMark = 2;

TEST(MorphSubtables, Insert) {
  const auto at = [](int flags) { return Insertion({{0, "a", 0, kTwoAtCurrent | flags, 0}}, "XY"); };
  // Insertion rules name the glyphs for the current position first and those for the mark second,
  // the other way round from contextual rules. Here the current position gets none.
  const auto atMark = [](int flags) {
    return Insertion({{0, "m", 0, kSetMark}, {0, "a", 0, kTwoAtMark | flags, kNone, 0}}, "XY");
  };
  // The rule applies when the text has ended, where there is no current glyph. Before and after it
  // are then the same place: behind the last glyph, or in front of the first when the pass runs
  // backward.
  const auto atEnd = [](int flags) {
    return Insertion({{0, "a", 0, kSetMark}, {0, "$", 0, flags, 0, 0}}, "XY");
  };
  // Before and after refer to the glyphs from left to right, whichever way the pass runs, so
  // backward cases expect the same places. A step that does not advance could insert forever;
  // after it has been taken twice at the same glyph, the machine moves on, which gives "aXYXYb".
  Check({
      {at(0), "abaa", "aXYbaXYaXY", "after"},
      {at(kCurrentBefore), "abaa", "XYabXYaXYa", "before"},
      {at(0).With(kDescending), "abaa", "aXYbaXYaXY", "after, backward"},
      {at(kCurrentBefore).With(kDescending), "abaa", "XYabXYaXYa", "before, backward"},
      {at(0), "aba", "aXYbaXY", "right to left", true},
      {atMark(0), "mbama", "mXYbamXYa", "after the mark"},
      {atMark(kMarkedBefore), "mbama", "XYmbaXYma", "before the mark"},
      {atMark(0).With(kDescending), "amabm", "amXYabmXY", "after the mark, backward"},
      {atMark(kMarkedBefore).With(kDescending), "amabm", "aXYmabXYm", "before the mark, backward"},
      {atEnd(kTwoAtCurrent | kCurrentBefore), "ab", "abXY", "before the end of the text"},
      {atEnd(kTwoAtCurrent), "ab", "abXY", "after it"},
      {atEnd(kTwoAtCurrent).With(kDescending), "ba", "XYba", "at its start, backward"},
      {atEnd(kTwoAtMark), "ab", "aXYb", "at the mark when the text ends"},
      {Insertion({{0, "m", 0, kSetMark}, {0, "a", 0, kTwoAtCurrent | 1, 0, 2}}, "XYZ"), "mama", "mZaXYmZaXY",
       "at both"},
      {Insertion({{0, "a", 2, 1 << 5 | kDontAdvance, 0}, {0, "X", 0, 1 << 5, 1}}, "XY"), "ab", "aXYb",
       "new glyphs are read when the machine does not advance"},
      {at(kDontAdvance), "ab", "aXYXYb", "the same step twice forces it on"},
      {at(kDontAdvance).With(kDescending), "ba", "baXYXY", "backward too"},
      {Insertion({{0, "a", 0, kSetMark | kTwoAtCurrent}}, "XY"), "a", "a", "a count without an index"},
      {Insertion({{0, "a", 0, kTwoAtCurrent, 1}}, "XY"), "a", "a", "glyphs beyond the subtable"},
  });
}

// In a long run the new glyphs take their slots from a gap that follows them.
TEST(MorphSubtables, InsertIntoLongRunsAsIntoShortOnes) {
  const auto both = Insertion({{0, "m", 0, kSetMark}, {0, "a", 0, kTwoAtCurrent | 1, 0, 2}}, "XYZ");
  const auto backward = Insertion({{0, "a", 0, kTwoAtCurrent, 0}}, "XY").With(kDescending);
  for (const auto& [subtable, word] : {std::pair(both, "mZbaXY"), std::pair(backward, "mbaXY")}) {
    // 200 words of three letters make 600 glyphs, which grow to 1200 with three insertions for
    // each word and to 1000 with two. A glyph that ended up in the wrong slot would shift all that
    // follow.
    std::string text, expected;
    for (int i = 0; i < 200; ++i) text += "mba", expected += word;
    EXPECT_EQ(Letters(LineOf(std::u16string(text.begin(), text.end()), InFont(FontWith({subtable})))),
              expected);
  }
}

TEST(MorphSubtables, KeepGlyphsWithTheirCharacters) {
  // The first subtable moves c to the front, giving "cabde". Then d puts X after the marked a, and
  // e puts Y directly after the same a, so Y comes to stand before X: "caYXbde".
  const auto font = FontWith(
      {Rearrangement({{0, "a", 0, kMarkFirst}, {0, "c", 0, kMarkLast | 2}}),
       Insertion({{0, "a", 0, kSetMark}, {0, "d", 0, 1, kNone, 0}, {0, "e", 0, 0x1000 | 1, kNone, 1}},
                 "XY")});
  const auto line = LineOf(u"abcde", InFont(font));
  EXPECT_EQ(Letters(line), "caYXbde");
  const PLIndex* const indices = line->object.RunAt(0).storageRange.Storage()->_stringIndices;
  // Y is like a kashida and belongs to the mark; X is part of a split vowel, the current glyph.
  EXPECT_THAT(std::vector(indices, indices + 7), testing::ElementsAre(2, 0, 0, 3, 1, 3, 4));
}

// Only the emoji font exchanges glyphs in place.
TEST(MorphSubtables, MoveNeighboursWithTheirCharacters) {
  // Verb 1 moves a behind b, so the first glyph now belongs to character 1. The run has to be
  // flagged as well, since its character indices no longer follow the order of its glyphs.
  const auto line =
      LineOf(u"ab", InFont(FontWith({Rearrangement({{0, "a", 0, kMarkFirst}, {0, "b", 0, kMarkLast | 1}})})));
  const TRun& run = line->object.RunAt(0);
  EXPECT_EQ(run.storageRange.Storage()->_stringIndices[0], 1);
  EXPECT_EQ(run.glyphOrder, TRun::GlyphOrder::NonMonotonic);
}

// A mark that was moved no longer counts to the letter before it.
TEST(MorphSubtables, MakeMovedMarksGlyphsOfTheirOwn) {
  const auto font = FontWith({Rearrangement({{0, "a", 0, kMarkFirst}, {0, "d", 0, kMarkLast | 3}})});
  const auto text = TextIn(font, "xad");
  // The runs are "xa" and "d", so the two glyphs that change places lie in different runs.
  SplitIntoRuns(*text, 2);
  const auto line = PLAdopt(QLLineCreateWithAttributedString(text));
  TRunGlue glyphs(line->object);
  // Making the line has already exchanged the two glyphs. They are put back, and the a is turned
  // into a combining mark, before the line is shaped a second time.
  glyphs.SetGlyphID(1, Glyph('a'));
  glyphs.SetGlyphID(2, Glyph('d'));
  glyphs.SetGlyphProps(1, kGlyphCombiningMark);
  TShapingEngine::ShapeGlyphs(glyphs, *line->object.SharedStream());
  EXPECT_FALSE(glyphs.GetGlyphProps(2) & kGlyphCombiningMark);
}

TEST(MorphSubtables, LeaveRunsThatCanBeCutIntoLines) {
  const auto font = FontWith({Rearrangement({{0, "a", 0, kMarkFirst}, {0, "d", 0, kMarkLast | 3}}),
                              Insertion({{0, "m", 0, kSetMark}, {0, "e", 0, kTwoAtMark, kNone, 0}}, "XY")});
  // Each word of nine letters becomes "pdbcamXYneq": a and d change places, and e inserts XY after
  // the marked m. Most of these run lengths put run borders inside the words, at changing places.
  // Cutting at 0, 9 and 18 still has to give the same line, so moved and inserted glyphs may not
  // disturb which characters a run covers.
  for (const PLIndex runLength : {2, 3, 5, 7, 9, 13, 27}) {
    const auto text = TextIn(font, "pabcdmneqpabcdmneqpabcdmneq");
    SplitIntoRuns(*text, runLength);
    const auto typesetter = TypesetterOf(text, false);
    for (const PLIndex start : {0, 9, 18})
      EXPECT_EQ(Letters(PLAdopt(QLTypesetterCreateLine(typesetter, {start, 9}))), "pdbcamXYneq")
          << runLength << ", " << start;
  }
}

TEST(MorphSubtables, MayMoveTrailingWhitespaceOfALineWithBidiLevels) {
  // The rule for "*" also applies to the space, so the whitespace at the end can be moved to the
  // other side of b. Only the coverage of all four characters is checked, not the order of the
  // glyphs.
  const auto font = FontWith({Rearrangement({{0, "b", 0, kMarkFirst}, {0, "*", 0, kMarkLast | 3}})});
  const auto text = TextIn(font, "abc ");
  text->setAttribute({0, 4}, kQLWritingDirectionAttributeName, PLNumber::Make(0));
  const auto line = PLAdopt(QLTypesetterCreateLine(TypesetterOf(text, true), {0, 4}));
  EXPECT_TRUE(CoversAllCharacters(line->object, 4));
}

TEST(MorphSubtables, DoNotRearrangeAcrossTheEndOfALineThatEndsWithARun) {
  const auto font = FontWith({Rearrangement({{0, "a", 0, kMarkFirst}, {0, "d", 0, kMarkLast | 3}})});
  const auto text = TextIn(font, "abcd");
  SplitIntoRuns(*text, 2);
  // All three lines come from one typesetter, so a shorter line may not reuse the exchange that
  // was right for the whole text. "ab" has no d and stays. "cd" has no a, so its unset mark is at
  // its own start, and c and d change places.
  const auto typesetter = TypesetterOf(text, false);
  EXPECT_EQ(Letters(PLAdopt(QLTypesetterCreateLine(typesetter, {0, 4}))), "dbca");
  EXPECT_EQ(Letters(PLAdopt(QLTypesetterCreateLine(typesetter, {0, 2}))), "ab");
  EXPECT_EQ(Letters(PLAdopt(QLTypesetterCreateLine(typesetter, {2, 2}))), "dc") << "marked from its start";
}

}  // namespace
