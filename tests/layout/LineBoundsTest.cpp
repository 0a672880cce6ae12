// How much room lines take.
#include <gmock/gmock.h>

#include "platform/tracery/DRPath.h"
#include "support/Cells.h"

namespace {

TEST(LineBoundsTest, LeaveOutWhatOptionsSay) {
  const auto font = CellFont();
  double ascent, descent, leading;
  font->object.GetDefaultMetrics(ascent, descent, leading);
  const auto latin = LineOf(Cells(u"\u2018ab.\u2019 ")), hebrew = LineOf(Cells(u"\u05D0\u05D1  "));
  const struct {
    const QLLine* line;
    uint64_t options;
    double x, width;
  } kCases[] = {
      {latin, 0, 0, 60},
      {latin, kQLLineBoundsNoTrailingWhitespace, 0, 50},
      {latin, kQLLineBoundsHangingPunctuation, 10, 20},
      {latin, kQLLineBoundsOpticalEdges | kQLLineBoundsGlyphInk, 0, 50},
      {latin, kQLLineBoundsHangingPunctuation | kQLLineBoundsParagraphOptions, 0, 60},
      {hebrew, 0, -20, 40},
      {hebrew, kQLLineBoundsNoTrailingWhitespace, 0, 20},
  };
  // With paragraph options the paragraph decides on hanging, and as this one asks for none, the
  // full 60 return.
  for (const auto& [line, options, x, width] : kCases) {
    const DRRect bounds = QLLineGetBoundsWithOptions(line, options);
    // The leading lies below the descent, so it lowers the origin as well as adding to the height.
    EXPECT_EQ(bounds, (DRRect{{x, -descent - leading}, {width, ascent + descent + leading}})) << options;
    EXPECT_EQ(QLLineGetBoundsWithOptions(line, options | kQLLineBoundsNoLeading).size.height,
              ascent + descent);
  }
  EXPECT_EQ(QLLineGetBoundsWithOptions(latin, kQLLineBoundsGlyphInk), QLLineGetImageBounds(latin, nullptr));
  // A missing line gives the null rectangle, which is not the same as an empty one at the origin.
  EXPECT_TRUE(DRRectIsNull(QLLineGetBoundsWithOptions(nullptr, 0)));
}

TEST(LineBoundsTest, MakeRoomForShiftedGlyphsAndForLanguages) {
  const auto line = LineOf(Cells(u"ab "));
  const DRRect plain = QLLineGetBoundsWithOptions(line, 0);
  line->object.RunAt(0).NoteCrossStreamPosition(7);
  line->object.RunAt(0).NoteCrossStreamPosition(-2);
  const DRRect shifted = QLLineGetBoundsWithOptions(line, 0);
  EXPECT_EQ(shifted.size.height, plain.size.height + 9);
  EXPECT_EQ(shifted.origin.y, plain.origin.y - 2);
  EXPECT_EQ(QLLineGetBoundsWithOptions(line, kQLLineBoundsNoShifts), plain);

  double winAscent, winDescent;
  ASSERT_TRUE(line->object.RunAt(0).Font().GetWinMetrics(&winAscent, &winDescent));
  const DRRect tall = QLLineGetBoundsWithOptions(line, kQLLineBoundsLanguageHeights);
  // The 20 are "ab" alone: the space at the end is left out although no option asks for that.
  EXPECT_NEAR(tall.size.width, 20 + 10 * (0.193035 + 0.124001), 1e-9) << "with the outsets at both ends";
  EXPECT_LE(tall.origin.y, -winDescent);
  EXPECT_GE(tall.origin.y + tall.size.height, winAscent);
}

TEST(LineBoundsTest, PlaceLinesInColumns) {
  const auto line = LineOf(Cells(u"abcd "));
  // The visible text is 40 wide, so 60 are free and half of that is 30. Factors beyond 0 and 1 act
  // like the nearer of the two.
  const std::pair<double, double> kCases[] = {{0, 0}, {0.5, 30}, {1, 60}, {2, 60}, {-1, 0}};
  for (const auto& [factor, offset] : kCases)
    EXPECT_EQ(QLLineGetPenOffsetForFlush(line, factor, 100), offset) << "without the space at the end";
}

TEST(LineBoundsTest, HaveTheHeightsOfTheFirstFont) {
  const auto text = Cells(u"ab");
  text->setAttribute({1, 1}, kQLFontAttributeName, CellFont(30));
  const auto line = LineOf(text);
  double ascent, expected, ignored;
  // The width adds up both fonts, 10 for "a" and 30 for "b", while the ascent is that of the
  // smaller font, which comes first.
  EXPECT_EQ(QLLineGetDefaultBounds(line, &ascent, nullptr, nullptr), 40);
  CellFont()->object.GetDefaultMetrics(expected, ignored, ignored);
  EXPECT_EQ(ascent, expected);
  EXPECT_EQ(QLLineGetDefaultBounds(nullptr, &ascent, nullptr, nullptr), 0);
  // The ascent is set to 0 for a missing line, so the value from the call before does not linger.
  EXPECT_EQ(ascent, 0);
}

// Drawing turns the glyphs by the matrix, so their places are given as they are before that.
TEST(LineBoundsTest, UndoTheTextMatrixInPositions) {
  const auto line = LineOf(Cells(u"abc"));
  TRun& run = line->object.RunAt(0);
  // The matrix doubles x, so cells at 0, 10 and 20 are given as 0, 5 and 10. For y, the baseline
  // offset and the matrix's shift are added, then divided by its scale: (4 + 8) / 4 = 3.
  run.attributes.textMatrix = DRAffineTransform{2, 0, 0, 4, 0, 8};
  run.attributes.EnsureRareData().baselineOffset = 4;
  const TRun::Positions* const positions = run.GetPositions();
  EXPECT_THAT(positions->points, testing::ElementsAre(DRPoint{0, 3}, DRPoint{5, 3}, DRPoint{10, 3}));
}

}  // namespace
