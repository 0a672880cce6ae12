// Where lines end, in cells of 10 points.
#include <gmock/gmock.h>
#include <quillet/QLParagraphStyle.h>
#include <quillet/QLRunDelegate.h>
#include <quillet/QLSettings.h>

#include "support/InstalledFonts.h"
#include "support/Runs.h"

namespace {

using testing::ElementsAre;

struct Typesetter {
  explicit Typesetter(const PLAttributedString* text)
      : ref(PLAdopt(QLTypesetterCreateWithAttributedString(text))) {}
  operator QLTypesetterRef() const { return ref; }
  const TTypesetter* operator->() const { return &ref->object; }

  TPLRef<__QLTypesetter> ref;
};

TEST(LineBreakingTest, EndsLinesAfterWordsOrCharacters) {
  const struct {
    std::u16string text;
    double width;
    PLIndex afterWord, afterCharacter;
    const char* why;
  } kCases[] = {
      {u"abc def ghi", 70, 8, 7, "a space needs no room at a line's end"},
      {u"abc def ghi", 69, 4, 6, "the second word has no room"},
      {u"abc def", 1000, 7, 7, "all fits"},
      {u"abcdefgh", 35, 3, 3, "a word that is wider than the line"},
      {u"abc", 0, 1, 1, "never nothing"},
      {u"ab\ncd", 1000, 3, 3, "a line end"},
      {u"ab\r\ncd", 1000, 4, 4, "a line end of two characters"},
      {u"ab\ncd", 20, 3, 3, "a line end behind a full line"},
      {u"ab\u2028cd", 1000, 3, 3, "a line end within a paragraph"},
      {u"abe\u0301d", 25, 2, 2, "a letter without room for it keeps its accent"},
      {u"abe\u0301d", 30, 4, 4, "an accent needs no room"},
      {u"e\u0301d", 0, 2, 2, "a letter and its accent, whatever the room"},
      {u"\u2068a\u2069 \u2068b\u2069", 5, 4, 3, "a letter without room keeps what is invisible"},
      {u"\u200B\u200Bab", 5, 3, 3, "also before it, where a line might break"},
      {u"\u05D0\u05D1\u05D2 \u05D3\u05D4", 40, 4, 4, "right-to-left text"},
      {u"ab\u05D0\u05D1\u05D2 de", 40, 4, 4, "text in two directions"},
      {u"", 10, 0, 0, "nothing"},
  };
  for (const auto& [text, width, afterWord, afterCharacter, why] : kCases) {
    const Typesetter typesetter(Cells(text));
    EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, width), afterWord) << why;
    EXPECT_EQ(QLTypesetterSuggestClusterBreak(typesetter, 0, width), afterCharacter) << why;
    const auto line = LineOf(Cells(text));
    EXPECT_EQ(QLLineSuggestLineBreakWithOffset(line, 0, width, 0), afterWord) << why;
    EXPECT_EQ(QLLineSuggestClusterBreakWithOffset(line, 0, width, 0), afterCharacter) << why;
  }
  EXPECT_EQ(QLTypesetterSuggestLineBreak(nullptr, 0, 10), 0);
  EXPECT_EQ(QLLineSuggestLineBreakWithOffset(nullptr, 0, 10, 0), 0);
}

// In runs of their own, too.
TEST(LineBreakingTest, TakesInWhatNeedsNoRoom) {
  const auto red = PLNumber::Make(1), loose = PLNumber::Make(2.0);
  const auto hanging = HangingStyle();
  const struct {
    std::u16string text;
    PLRange range;
    PLStringRef name;
    PLTypeRef value;
    const QLParagraphStyle* style;
    double width;
    PLIndex count;
    const char* why;
  } kCases[] = {
      {u"ab \u2068\u05D0\u05D1\u2069", {}, nullptr, nullptr, nullptr, 50, 7, "the end of an isolate"},
      {u"a link.", {2, 4}, kQLForegroundColorAttributeName, red, hanging, 60, 7, "hanging punctuation"},
      {u"\u05D0\u05D1\" \u05D2\u05D3", {}, nullptr, nullptr, hanging, 20, 4, "from right to left too"},
      {u"a link.\u2069", {}, nullptr, nullptr, hanging, 60, 8, "what is invisible behind it"},
      {u"a link.\u2069", {7, 1}, kQLForegroundColorAttributeName, red, hanging, 60, 8, "in a run of its own"},
      {u"a link.b", {}, nullptr, nullptr, hanging, 60, 2, "but no letter"},
      {u"ab", {1, 1}, kQLTrackingAttributeName, loose, nullptr, 20, 2, "the space behind a loose letter"},
      {u"ab\u2069", {1, 2}, kQLTrackingAttributeName, loose, nullptr, 20, 3, "also before what is invisible"},
      {u"a\t12", {3, 1}, kQLTrackingAttributeName, loose, nullptr, 48, 4, "and behind a tab"},
      {u"\u05D0\u05D1 \u05D2\u05D3",
       {3, 2},
       kQLTrackingAttributeName,
       loose,
       nullptr,
       54,
       5,
       "from right to left it is no space behind the last letter"},
      {u"ab\n\ncd", {4, 2}, kQLTrackingAttributeName, loose, nullptr, 90, 3, "but not the next line's end"},
  };
  for (const auto& [text, range, name, value, style, width, count, why] : kCases) {
    const auto cells = style ? Cells(text, {{kQLParagraphStyleAttributeName, style}}) : Cells(text);
    if (name) cells->setAttribute(range, name, value);
    EXPECT_EQ(QLTypesetterSuggestLineBreak(Typesetter(cells), 0, width), count) << why;
  }
}

TEST(LineBreakingTest, AllowsForRoundingAsTheThreadSays) {
  const Typesetter typesetter(Cells(u"abcd"));
  const auto countIn = [&](double width) { return QLTypesetterSuggestClusterBreak(typesetter, 0, width); };
  EXPECT_THAT((std::vector{countIn(29.9999), countIn(29.9997)}), ElementsAre(3, 2));
  EXPECT_EQ(QLSwapLineBreakEpsilon(0.001), 0.0002);
  EXPECT_EQ(countIn(29.9997), 3);
  EXPECT_EQ(QLSwapLineBreakEpsilon(0.0002), 0.001);
}

// Text in several runs, with all that makes the advances of the paragraph line inexact.
TEST(LineBreakingTest, CutsLinesThatFitAndLeaveNothingOut) {
  const auto text = Cells(
      u"One (two)\tthree e\u0301\u05D0\u05D1 \u05D2\u05D3\u05D4 12,5 \u05D5\u05D6\tfour\r\nfive \u05D7six");
  text->setAttribute({4, 12}, kQLTrackingAttributeName, PLNumber::Make(2.5));
  text->setAttribute({20, 8}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  const Typesetter typesetter(text);
  for (double width = 1; width < 600; width += 7) {
    for (const bool byWord : {true, false}) {
      for (PLIndex start = 0, count; start < text->length(); start += count) {
        count = byWord ? QLTypesetterSuggestLineBreak(typesetter, start, width)
                       : QLTypesetterSuggestClusterBreak(typesetter, start, width);
        ASSERT_GT(count, 0) << start << " in " << width;
        ASSERT_LE(start + count, text->length());
        const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {start, count}));
        const PLRange last = typesetter->Stream()->GetClusterRangeAtIndex(
            start, PLStringCharacterClusterType::ComposedCharacter);
        const TRun::Whitespace space = line->object.GetTrailingWhitespace();
        EXPECT_TRUE(last.end() >= start + count - space.characters ||
                    line->object.Width() - space.width <= width + 0.001)
            << "from " << start << " on " << count << " in " << width;
      }
    }
  }
}

// Letters are 6 points wide here, and as a ligature 4.
TEST(LineBreakingTest, MeasuresCutClustersByTheirOwnGlyphs) {
  const struct {
    const char* glyphs;
    PLIndex start;
    double width;
    PLIndex count;
    const char* why;
  } kCases[] = {
      {"0 1+2 4", 0, 10, 4, "the ligature fits"},
      {"0 1+2 4", 0, 9, 1, "half of it would be wider than all"},
      {"0+1 2", 0, 3, 1, "nothing fits"},
      {"0 1+2 4", 2, 13, 2, "a line that begins within the ligature"},
      {"0 1 2 3", 0, 12, 3, "letters that stand close"},
      {"0u 1u 2u 3", 1, 12, 2, "letters that stand close because they are joined"},
  };
  for (const auto& [text, start, width, count, why] : kCases) {
    auto glyphs = GlyphsOf(std::string_view(text));
    for (GlyphEntry& glyph : glyphs)
      glyph.advance.width = glyph.attachmentCount || glyphs.size() == 4 ? 4 : 6;
    const PLIndex length = glyphs.back().stringIndex + 1;
    const auto runs = PLArray::Make({RunOf(glyphs, {0, length}).get()});
    const auto typesetter = PLAdopt(QLTypesetterCreateWithRunArray(
        runs, PLString::Make(std::u16string(size_t(length), u'A')), nullptr, nullptr));
    EXPECT_EQ(QLTypesetterSuggestClusterBreak(typesetter, start, width), count) << why;
  }
}

// Without its subjoined letter, a conjunct ends with a wide virama.
TEST(LineBreakingTest, MeasuresConjunctsThatAreCut) {
  const auto text = TextIn("NotoSansKannada-Regular", u"ವನನ್ನೂ");
  const Typesetter typesetter(text);
  for (double width = 12; width < 40; width += 0.5) {
    const PLIndex count = QLTypesetterSuggestClusterBreak(typesetter, 0, width);
    const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {0, count}));
    EXPECT_TRUE(count == 1 || line->object.Width() <= width) << count << " characters in " << width;
  }
}

TEST(LineBreakingTest, ReportsTabsWithoutStops) {
  const QLTextTabRef stop = QLTextTabCreate(QLTextAlignment::Left, 50, nullptr);
  const auto stops = PLArray::Make({stop});
  const PLArrayRef array = stops;
  const double none = 0;
  const QLParagraphStyleSetting settings[] = {
      {QLParagraphStyleSpecifier::TabStops, sizeof array, &array},
      {QLParagraphStyleSpecifier::DefaultTabInterval, sizeof none, &none}};
  const auto style = PLAdopt(QLParagraphStyleCreate(settings, 2));
  const auto line = LineOf(Cells(u"ab\tcd\tef", {{kQLParagraphStyleAttributeName, style}}));
  PLIndex tab = 0;
  EXPECT_EQ(QLLineSuggestLineBreakWithTabOverflow(line, 0, 1000, 0, &tab), 5);
  EXPECT_EQ(tab, 5);
  EXPECT_EQ(QLLineSuggestLineBreakWithTabOverflow(line, 0, 60, 0, &tab), 3);
  EXPECT_EQ(tab, -1);
  EXPECT_EQ(QLLineSuggestLineBreakWithTabOverflow(line, 0, 1000, 0, nullptr),
            QLLineSuggestLineBreakWithOffset(line, 0, 1000, 0));
  EXPECT_EQ(TTypesetter::GetTabOverflowIndex(line->object, 0, 0), 5);
  EXPECT_EQ(TTypesetter::GetTabOverflowIndex(line->object, 0, 60), 2);
  EXPECT_EQ(QLLineGetStringIndexOfTabOverflow(line, std::numeric_limits<PLIndex>::min(), 0), 0);
  PLRelease(stop);
}

TEST(LineBreakingTest, AsksForEachFurtherRun) {
  const auto text = Cells(u"abcdefghi");
  text->setAttribute({3, 3}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  const Typesetter typesetter(text);
  std::vector<PLIndex> asked;
  const auto accepts = [&](PLIndex index) {
    asked.push_back(index);
    return uint8_t(index == 6 ? kBreakNotAcceptedWhole : 0);
  };
  const Break found = typesetter->SuggestClusterBreak(0, 1000, 0, accepts);
  EXPECT_THAT(asked, ElementsAre(3, 6));
  EXPECT_EQ(found.count, 6);
  EXPECT_EQ(found.flags, uint32_t(kBreakNotAcceptedWhole));
  EXPECT_EQ(typesetter->SuggestClusterBreak(0, 5, 0, accepts).count, 0) << "here a line may be refused";
}

TEST(LineBreakingTest, TakesTabsAFewAtATime) {
  const std::u16string text(100'000, u'\t');
  const Typesetter typesetter(Cells(text));
  int lines = 0;
  for (PLIndex start = 0; start < PLIndex(text.size()); ++lines)
    start += QLTypesetterSuggestLineBreak(typesetter, start, 280);
  EXPECT_GT(lines, 1);
}

TEST(LineBreakingTest, CountsCharactersFromEitherEnd) {
  const auto line = LineOf(Cells(u"abc\u05D0\u05D1\u05D2\u05D3"));
  const TLine& l = line->object;
  const TRun* const hebrew = l.FirstRun()->next;
  EXPECT_EQ(l.FirstRun()->CountCharsInWidth({0, 9}, 25, 1), 2);
  EXPECT_EQ(l.FirstRun()->CountCharsInWidth({0, 2}, 100, 1), 2);
  EXPECT_EQ(l.FirstRun()->CountCharsInWidth({0, 3}, 10, -1), 1);
  ASSERT_TRUE(hebrew);
  EXPECT_EQ(hebrew->CountCharsInWidth({4, 9}, 20, 1), 2);
  EXPECT_EQ(hebrew->CountCharsInWidth({3, 3}, 25, -1), 2);
}

TEST(LineBreakingTest, GoesThroughTextWhoseGlyphsAreNotThoseOfItsCharacters) {
  const struct {
    const char* font;
    std::u16string text;
    PLRange colored;
    double width;
    std::vector<PLIndex> lines;
    const char* why;
  } kCases[] = {
      {"NotoSansThai-Regular", u"น้ำ\n\u200Bน้ำ", {}, 1000, {4, 4}, "a deleted glyph begins the paragraph"},
      {"NotoSansKannada-Regular", u"\u0CBE\n\uFE00", {}, 1000, {2, 1}, "and is all of it"},
      {"NotoSansBengali-Regular", u"কক টিক", {}, 25, {3, 3}, "the second line begins with a ligature"},
      {"DejaVuSans", u"र्क्षिर्क्षि", {1, 11}, 11, {6, 6}, "runs that have exchanged glyphs"},
      {"DejaVuSans", u"र्क्षिर्क्षि", {0, 1}, 1000, {12}, "with room for all of them"},
  };
  for (const auto& [font, units, colored, width, lines, why] : kCases) {
    const auto text = TextIn(font, units);
    text->setAttribute(colored, kQLForegroundColorAttributeName, PLNumber::Make(1));
    const Typesetter typesetter(text);
    std::vector<PLIndex> found;
    for (PLIndex start = 0; start < text->length() && found.size() < 9; start += found.back())
      found.push_back(QLTypesetterSuggestLineBreak(typesetter, start, width));
    EXPECT_EQ(found, lines) << why;
  }
}

TEST(LineBreakingTest, StaysWithinItsLine) {
  const auto text = Cells(u"abcd efg hi");
  text->setAttribute({0, 4}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  auto whole = LineOf(text);
  const auto runs = PLArray::Make({QLLineGetRunAtIndex(whole, 0)});
  for (const char* const why : {"a run of another line", "a run that outlived its line"}) {
    const auto line = PLAdopt(QLLineCreateWithRunArray(runs));
    EXPECT_EQ(QLLineSuggestLineBreakWithOffset(line, 0, 1000, 0), 4) << why;
    EXPECT_EQ(QLLineSuggestLineBreakWithOffset(line, 0, 25, 0), 2) << why;
    EXPECT_EQ(QLLineSuggestClusterBreakWithOffset(line, 1, 25, 0), 2) << why;
    EXPECT_EQ(QLLineGetStringIndexForPosition(line, {21, 0}), 2) << why;
    whole = nullptr;
  }
  const auto letter = PLAdopt(QLLineCreateFromLineWithOffset(LineOf(Cells(u"e\u0301")), 0, 1, 0));
  EXPECT_EQ(QLLineSuggestClusterBreakWithOffset(letter, 0, 0, 0), 1) << "a part of a cluster";

  const auto column = TextIn("DejaVuSans", u" \U000E01DB\U000E0069");
  column->setAttribute({0, 5}, kQLVerticalFormsAttributeName, kPLBooleanTrue);
  EXPECT_GT(QLTypesetterSuggestLineBreak(Typesetter(column), 1, 0), 0) << "from within a cluster on";
}

TEST(LineBreakingTest, FollowsTheRulesOfTheLanguage) {
  const struct {
    const char* font;
    std::u16string text;
    const PLString* language;
    PLIndex fitting, count;
    const char* why;
  } kCases[] = {
      {"NotoSansCJKjp-Regular", u"あいうぁえ", PLSTR("en"), 3, 2, "small kana begin no line"},
      {"NotoSansCJKjp-Regular", u"あいうぁえ", PLSTR("ja"), 3, 2, "in Japanese too"},
      {"NotoSansCJKjp-Regular", u"あいうぁえ", PLSTR("ja-u-lb-normal"), 3, 3, "but by other rules they may"},
      {"NotoSansThai-Regular", u"ภาษาไทยภาษา", nullptr, 6, 4, "Thai has words without spaces"},
      {"NotoSansThai-Regular", u"ภาษาไทยภาษา", nullptr, 10, 7, "two of them"},
  };
  for (const auto& [font, text, language, fitting, count, why] : kCases) {
    const auto line = LineOf(TextIn(font, text, language));
    const double width = QLLineGetOffsetForStringIndex(line, fitting, nullptr) + 1;
    EXPECT_EQ(QLLineSuggestLineBreakWithOffset(line, 0, width, 0), count) << why;
  }
}

TEST(LineBreakingTest, KeepsBothPartsOfASplitVowelWhereverTheColorChanges) {
  const struct {
    const char* font;
    std::u16string text;  // of equal syllables
    PLIndex length, glyphs;
  } kCases[] = {{"NotoSansBengali-Regular", u"কোকোকো", 2, 3}, {"NotoSansKhmer-Regular", u"គ្រើគ្រើគ្រើ", 4, 4}};
  for (const auto& [font, word, length, glyphs] : kCases) {
    for (const PLRange colored : {PLRange{0, 1}, {1, 5}, {3, 2}, {1, 1}, {2, 1}}) {
      const auto text = TextIn(font, word);
      text->setAttribute(colored, kQLForegroundColorAttributeName, PLNumber::Make(1));
      const Typesetter typesetter(text);
      for (PLIndex start = 0; start < text->length(); start += length) {
        EXPECT_EQ(QLLineGetGlyphCount(PLAdopt(QLTypesetterCreateLine(typesetter, {start, length}))), glyphs)
            << font << " at " << start << " with a color from " << colored.location;
      }
    }
  }
}

// The second vowel stands left of what it belongs to.
TEST(LineBreakingTest, KeepsSignsWithoutALetterInTheirRunsWhereverTheColorChanges) {
  const auto text = TextIn("NotoSansBalinese-Regular", u"\u1B34\u1B40\u1B34\u1B71\u1B3E");
  text->setAttribute({0, 3}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  text->setAttribute({3, 1}, kQLForegroundColorAttributeName, PLNumber::Make(2));
  const auto line = LineOf(text);
  PLIndex end = 0;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
    const PLRange characters = line->object.RunAt(i).stringRange;
    EXPECT_EQ(characters.location, end);
    end = characters.end();
  }
  EXPECT_EQ(end, text->length());
}

TEST(LineBreakingTest, ShapesBothPartsOfASyllableWhereverTheColorChanges) {
  const auto lines = [](PLIndex change, PLIndex cut) {
    const auto text = TextIn("NotoSansBengali-Regular", u"ক্ষেত্র");
    text->setAttribute({0, change}, kQLForegroundColorAttributeName, PLNumber::Make(1));
    const Typesetter typesetter(text);
    return std::pair(QLLineGetGlyphCount(PLAdopt(QLTypesetterCreateLine(typesetter, {0, cut}))),
                     QLLineGetGlyphCount(PLAdopt(QLTypesetterCreateLine(typesetter, {cut, 0}))));
  };
  for (PLIndex cut = 1; cut < 7; ++cut)
    for (PLIndex change = 1; change < 7; ++change)
      EXPECT_EQ(lines(change, cut), lines(0, cut)) << "color up to " << change << ", cut at " << cut;
}

TEST(LineBreakingTest, FindsRoomForAPictureBehindLettersThatWereReordered) {
  QLRunDelegateCallbacks callbacks;
  callbacks.getWidth = [](void*) { return 12.0; };
  const auto text = TextIn("NotoSansDevanagari-Regular", u"किताब किताब ab");
  text->setAttribute({12, 1}, kQLRunDelegateAttributeName, PLAdopt(QLRunDelegateCreate(&callbacks, nullptr)));
  const Typesetter typesetter(text);
  const double width = QLLineGetTypographicBounds(PLAdopt(QLTypesetterCreateLine(typesetter, {6, 0})),
                                                  nullptr, nullptr, nullptr);
  for (double room = 0; room < 40; room += 4)
    EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 6, width + room), 8) << room;
}

}  // namespace
