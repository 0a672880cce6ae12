// What stands outside the margins, in cells of 10 points.
#include <gmock/gmock.h>
#include <quillet/QLParagraphStyle.h>

#include "support/Cells.h"
#include "support/InstalledFonts.h"
#include "support/SpecialRuns.h"

namespace {

using Hang = std::pair<PLIndex, double>;

// The tracking covers the whole text, so the spaces at the end are widened as well.
TPLRef<QLLine> LineWithTracking(std::u16string_view text, double tracking) {
  return LineOf(Cells(text, {{kQLTrackingAttributeName, PLNumber::Make(tracking)}}));
}

TEST(HangingTest, LetsPunctuationAndWhiteSpaceHang) {
  constexpr uint64_t kPunctuation = kQLLineBoundsHangingPunctuation;
  // Each pair holds a count of glyphs and their width, so one cell is {1, 10}. Sides are those of
  // the page, not of the reading order: the spaces that end Hebrew text count on the left.
  const struct {
    std::u16string text;
    uint64_t options;
    Hang left, right;
  } kCases[] = {
      {u"\u2018ab.\u2019", kPunctuation, {1, 10}, {2, 20}},
      {u"\u2018ab.\u2019", 0, {0, 0}, {0, 0}},
      {u".-ab\u2010", kPunctuation, {0, 0}, {1, 10}},
      {u"ab  ", 0, {0, 0}, {2, 20}},
      {u"ab.  ", kPunctuation, {0, 0}, {3, 30}},
      {u"  \"", kPunctuation, {0, 0}, {1, 10}},
      {u"\u05D0\"  ", kPunctuation, {3, 30}, {0, 0}},
      {u"\u05D0\u05D1  ", 0, {2, 20}, {0, 0}},
      {u"\"\"", kPunctuation, {2, 20}, {2, 20}},
      {u"", kPunctuation, {0, 0}, {0, 0}},
  };
  // White space at the end hangs even with options of 0, and punctuation only when asked for, so
  // the stop and two spaces of "ab.  " give {3, 30}. A full stop does not hang at the start, nor
  // do spaces there. When nothing but quotes is present, both sides count the same two glyphs.
  for (const auto& [text, options, left, right] : kCases) {
    const auto line = LineOf(Cells(text));
    EXPECT_EQ(line->object.GetLeftHangersGlyphCountAndWidth(&options), left) << PLString::Make(text)->utf8();
    EXPECT_EQ(line->object.GetRightHangersGlyphCountAndWidth(&options), right)
        << PLString::Make(text)->utf8();
  }
}

// Without options of the caller, those of the paragraph hold: all that is drawn moves to the left.
TEST(HangingTest, MovesLinesWhoseParagraphSaysSo) {
  // Six cells: the quote hangs on the left, the stop, quote and space on the right, and "ab" is
  // left between the margins.
  const auto line = LineOf(Cells(u"\u2018ab.\u2019 ", {{kQLParagraphStyleAttributeName, HangingStyle()}}));
  EXPECT_EQ(line->object.GetHangingWidth(), 30);
  DRPoint position;
  // Glyph 1 is the "a". It stands at 0 because the opening quote before it has moved to -10.
  QLRunGetPositions(QLLineGetRunAtIndex(line, 0), {1, 1}, &position);
  EXPECT_EQ(position, DRPoint());
  EXPECT_EQ(QLLineGetOffsetForStringIndex(line, 1, nullptr), 0);
  // A place left of the margin still finds the quote, which now covers -10 to 0.
  EXPECT_EQ(QLLineGetStringIndexForPosition(line, {-9, 0}), 0);
  // Only the 20 points of "ab" are centred: (100 - 20) * 0.5 = 40.
  EXPECT_EQ(QLLineGetPenOffsetForFlush(line, 0.5, 100), 40);
  EXPECT_EQ(QLLineGetPenOffsetForFlush(line, 1, 0), 10);
  const DRRect bounds = QLLineGetBoundsWithOptions(line, kQLLineBoundsParagraphOptions);
  EXPECT_EQ(bounds.origin.x, 0);
  EXPECT_EQ(bounds.size.width, 20);
}

TEST(HangingTest, LetsPartOfTheFirstAndLastGlyphHang) {
  const auto font = DejaVuSans(20);
  const auto line = LineOf(u"Voj", InFont(font));
  const TRun& run = line->object.RunAt(0);
  DRRect boxes[3];
  uint16_t glyphs[3];
  // The range of length 0 asks for all glyphs of the run, three here, which is what the arrays
  // have room for.
  QLRunGetGlyphs(line->object.RunObjectAt(0), {0, 0}, glyphs);
  QLFontGetBoundingRectsForGlyphs(font, kQLFontOrientationDefault, glyphs, boxes, 3);
  const uint64_t ink = kQLLineBoundsGlyphInk;
  // The blank right of the "j" is what remains of its advance after the left edge and the width of
  // its box.
  const double right = run.storageRange.AdvanceWidthAt(2) - boxes[2].origin.x - boxes[2].size.width;
  EXPECT_EQ(line->object.GetLeftPartialHangingGlyphCountAndWidth(&ink), Hang(0, boxes[0].origin.x));
  EXPECT_EQ(line->object.GetRightPartialHangingGlyphCountAndWidth(&ink).second, right);
  // With optical edges added, the font's own data decides in place of the ink, so the blank that
  // counted above is now 0.
  const uint64_t optical = kQLLineBoundsGlyphInk | kQLLineBoundsOpticalEdges;
  EXPECT_EQ(line->object.GetLeftPartialHangingGlyphCountAndWidth(&optical), Hang(0, 0))
      << "the font says nothing";
  const auto ended = LineOf(u"o\n", InFont(font));
  EXPECT_EQ(ended->object.GetRightPartialHangingGlyphCountAndWidth(&optical), Hang(0, 0))
      << "a line end has the glyph of a space, but no width";
}

// The blank sides of brackets and stops hang over the margins without them.
TEST(HangingTest, KeepsDecorationsWithinTheMargins) {
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  const auto style = PLAdopt(const_cast<QLParagraphStyle*>(QLParagraphStyleCreate(nullptr, 0)));
  QLParagraphStyleSetCompositionLanguage(style, QLCompositionLanguage::Japanese);
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 40, nullptr));
  // Each decoration is tried alone, so a failure names the attribute that reached over a margin.
  const std::pair<const PLString*, TPLRef<const PLObject>> kDecorations[] = {
      {kQLUnderlineStyleAttributeName, PLNumber::Make(1)},
      {kQLStrikethroughStyleAttributeName, PLNumber::Make(1)},
      {kQLBackgroundColorAttributeName, red},
      {kQLTextEncapsulationAttributeName, With({})}};
  for (const auto& [key, value] : kDecorations) {
    // The texts end in a bracket, a stop and a line end, since what stands last decides how much
    // blank hangs on the right.
    for (const char16_t* text : {u"「漢」", u"「漢。", u"「漢」\n"}) {
      const auto line = LineOf(PLMake<PLMutableAttributedString>(
          PLString::Make(text),
          With({{kQLFontAttributeName, font}, {kQLParagraphStyleAttributeName, style}, {key, value.get()}})));
      const DRRect ink = InkOf(line);
      const double end = ink.origin.x + ink.size.width;
      EXPECT_GE(ink.origin.x, 0) << key->utf8();
      // The pen offset sets the line flush right in a column of 200, which puts the end of the ink
      // in the column's coordinates. One point of slack is allowed here, but none at the left
      // margin.
      EXPECT_LE(end + QLLineGetPenOffsetForFlush(line, 1, 200), 201) << key->utf8();
    }
  }
}

TEST(HangingTest, MeasuresWhiteSpaceAtTheEndOfTheText) {
  // Width counts only at the end of the text: in the mixed line the space between "ab" and the
  // Hebrew letter is left out. A line of nothing but spaces counts whole, and a line end adds
  // nothing.
  const struct {
    std::u16string text;
    double width;
  } kCases[] = {
      {u"ab  ", 20}, {u"ab", 0}, {u"   ", 30}, {u"\u05D0 ", 10}, {u"ab \u05D0 ", 10}, {u"a \n", 10}, {u"", 0},
  };
  for (const auto& [text, width] : kCases)
    EXPECT_EQ(QLLineGetTrailingWhitespaceWidth(LineOf(Cells(text))), width) << PLString::Make(text)->utf8();

  const auto runs = Cells(u"ab   ");
  // Colouring the middle one of three spaces puts them in separate runs, so the count has to go on
  // across run borders.
  runs->setAttribute({3, 1}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  EXPECT_EQ(LineOf(runs)->object.GetTrailingWhitespace().characters, 3);
  const auto invisible = Cells(u"ab  \u200B");
  // The zero width space gets a run of its own. It counts as a character, making 3 with the two
  // spaces before it.
  invisible->setAttribute({4, 1}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  EXPECT_EQ(LineOf(invisible)->object.GetTrailingWhitespace().characters, 3) << "before a run of no glyphs";

  // Looser text has space after its last glyph, which is no longer visible there.
  const auto tracked = LineWithTracking(u"ab  ", 3);
  const double space = tracked->object.Width() - 20;
  // Expected are the two spaces with their own tracking, plus the 3 points that follow the "b".
  EXPECT_EQ(QLLineGetTrailingWhitespaceWidth(tracked),
            tracked->object.RunAt(0).storageRange.GetWidth({2, 2}) + 3)
      << space;
  EXPECT_EQ(QLLineGetTrailingWhitespaceWidth(LineWithTracking(u"\u05D0\u05D1", 3)), 0) << "it has it within";
  const auto mongolian = PLDictionary::Make(
      {{kQLFontAttributeName, PLAdopt(QLFontCreateWithName(PLSTR("NotoSansMongolian-Regular"), 20, nullptr))},
       {kQLTrackingAttributeName, PLNumber::Make(3)}});
  EXPECT_EQ(QLLineGetTrailingWhitespaceWidth(LineOf(u"ᠮᠣᠩ", mongolian)), 0) << "joined letters have none";
  // With no visible glyph before the spaces, there is no further tracking to add, so the result is
  // just the line's width.
  EXPECT_EQ(QLLineGetTrailingWhitespaceWidth(LineWithTracking(u"  ", 3)),
            LineWithTracking(u"  ", 3)->object.Width());
}

TEST(HangingTest, KeepsTabsWithinTheMargins) {
  const uint64_t options = kQLLineBoundsOpticalEdges;
  // An empty Hang is no glyphs and no width. The tab must not hang on the right, whether it comes
  // after the Hebrew letter or before it.
  EXPECT_EQ(LineOf(Cells(u"\u05D0\t"))->object.GetRightHangersGlyphCountAndWidth(&options), Hang());
  EXPECT_EQ(LineOf(Cells(u"\t\u05D0"))->object.GetRightHangersGlyphCountAndWidth(&options), Hang());
}

TEST(HangingTest, FindsGlyphsThatNoTabHolds) {
  // Ranges count glyphs from left to right. In the second text the last tab is glyph 3, so "c d"
  // from glyph 4 is free. The Hebrew line starts with its final space and has its tab at glyph 4,
  // which leaves glyphs 1 to 3 free.
  const struct {
    std::u16string text;
    PLRange visible, unanchored;
  } kCases[] = {
      {u"a b ", {0, 3}, {0, 3}},
      {u"a\tb\tc d ", {0, 7}, {4, 3}},
      {u"\u05D0\t\u05D1 \u05D2 ", {1, 5}, {1, 3}},
  };
  for (const auto& [text, visible, unanchored] : kCases) {
    const auto line = LineOf(Cells(text));
    EXPECT_EQ(line->object.GetVisibleGlyphRangeAndWidth().first, visible);
    EXPECT_EQ(line->object.GetUnanchoredGlyphRange(visible), unanchored) << PLString::Make(text)->utf8();
  }
}

// Pause marks of the Qur'an stand on a space between words.
TEST(HangingTest, CountsNoSpaceWithAMarkAsWhiteSpaceAtTheEnd) {
  // The empty range colours nothing, while {3, 1} colours just the mark, so it is also tried apart
  // from the space it stands on.
  for (const PLRange colored : {PLRange{}, PLRange{3, 1}}) {
    const auto text = TextIn("NotoNaskhArabic-Regular", u"\u0628\u0628 \u06D6 ");
    text->setAttribute(colored, kQLForegroundColorAttributeName, PLNumber::Make(1));
    const auto line = LineOf(text);
    const auto [glyphs, width] = line->object.GetVisibleGlyphRangeAndWidth();
    // In this right-to-left line glyph 0 is the final space. Its advance alone is taken off; the
    // space under the mark still counts as visible.
    EXPECT_NEAR(width, line->object.Width() - line->object.RunAt(0).storageRange.AdvanceWidthAt(0), 1e-6);
  }
}

}  // namespace
