// Tabs and advances in whole points, in cells of 10 points.
#include <gmock/gmock.h>
#include <quillet/QLParagraphStyle.h>

#include "support/Cells.h"

namespace {

TPLRef<QLParagraphStyle> StyleWithStop(QLTextAlignment alignment, double location, PLDictionaryRef options,
                                       QLWritingDirection direction = QLWritingDirection::LeftToRight) {
  const auto stop = PLAdopt(QLTextTabCreate(alignment, location, options));
  const auto stops = PLArray::Make({stop.get()});
  const PLArrayRef array = stops;
  const QLParagraphStyleSetting settings[] = {
      {QLParagraphStyleSpecifier::TabStops, sizeof array, &array},
      {QLParagraphStyleSpecifier::BaseWritingDirection, sizeof direction, &direction}};
  return PLAdopt(const_cast<QLParagraphStyle*>(QLParagraphStyleCreate(settings, 2)));
}

double AdvanceOfTab(const TLine& line) {
  for (PLIndex r = 0; r < line.RunCount(); ++r) {
    const TStorageRange& glyphs = line.RunAt(r).storageRange;
    for (PLIndex i = 0; i < glyphs.Length(); ++i)
      if (glyphs.PropsAt(i) & kGlyphTab) return glyphs.AdvanceWidthAt(i);
  }
  return -1;
}

TEST(TabsTest, AlignTheTextBehindThem) {
  const auto point = PLDictionary::Make(
      {{kQLTabColumnTerminatorsAttributeName, PLCharacterSet::MakeCharacters(u".").get()}});
  using enum QLTextAlignment;
  const struct {
    std::u16string text;
    QLTextAlignment alignment;
    double stop;
    const PLDictionary* options;
    double advance;
    const char* why;
  } kCases[] = {
      {u"ab\tcd", Left, 100, nullptr, 80, "the text begins at the stop"},
      {u"ab\tcde", Right, 100, nullptr, 50, "the text ends at the stop"},
      {u"ab\tcde\tf", Right, 100, nullptr, 50, "the next tab ends the column"},
      {u"ab\tcdefghijkl", Right, 100, nullptr, 0, "a column wider than the way to the stop"},
      {u"ab\tcd", Center, 100, nullptr, 70, "half of the text before the stop"},
      {u"ab\tcdefghij", Center, 100, nullptr, 0, "a centred column as wide as the way"},
      {u"ab\t12.345", Left, 100, point, 55, "the middle of the point stands at the stop"},
      {u"ab\t12", Left, 100, point, 55, "as if a point followed"},
      {u"ab\t\t12", Left, 100, point, 80, "an empty column has no point"},
      {u"\u05D0\t12.3", Left, 100, point, 75, "from the right, digits behind the point come first"},
      {u"\u05D0\t12", Left, 100, point, 95, "and without a point there are none"},
      {u"\u05D0\u05D1\t\u05D2\u05D3", Right, 100, nullptr, 80, "from the right, text to the stop's left"},
      {u"\u05D0\u05D1\t\u05D2\u05D3", Left, 100, nullptr, 60, "from the right, text to the stop's right"},
  };
  for (const auto& [text, alignment, stop, options, advance, why] : kCases) {
    const auto direction = text[0] == 'a' ? QLWritingDirection::LeftToRight : QLWritingDirection::RightToLeft;
    const auto style = StyleWithStop(alignment, stop, options, direction);
    const auto line = LineOf(Cells(text, {{kQLParagraphStyleAttributeName, style}}));
    EXPECT_EQ(AdvanceOfTab(line->object), advance) << why;
  }
}

TEST(TabsTest, NeverGoToTheSameStopTwice) {
  const auto point = PLDictionary::Make(
      {{kQLTabColumnTerminatorsAttributeName, PLCharacterSet::MakeCharacters(u".").get()}});
  const auto decimal = PLAdopt(QLTextTabCreate(QLTextAlignment::Left, 100, point)),
             next = PLAdopt(QLTextTabCreate(QLTextAlignment::Left, 150, nullptr));
  const auto stops = PLArray::Make({decimal.get(), next.get()});
  const PLArrayRef array = stops;
  const QLParagraphStyleSetting setting{QLParagraphStyleSpecifier::TabStops, sizeof array, &array};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));
  const auto line = LineOf(Cells(u"ab\t12\tc", {{kQLParagraphStyleAttributeName, style}}));
  EXPECT_EQ(line->object.Width(), 160) << "though the whole number ends before its stop";
}

TEST(TabsTest, StandEvery28PointsWithoutAStyle) {
  const auto line = LineOf(Cells(u"a\tb\tc"));
  EXPECT_EQ(line->object.Width(), 66);
  const auto font = CellFont(8.3);  // whose first tab ends a little before 28
  for (int tabs = 1; tabs <= 12; ++tabs) {
    const std::u16string text = u"a" + std::u16string(size_t(tabs), u'\t');
    EXPECT_NEAR(LineOf(Cells(text, {{kQLFontAttributeName, font}}))->object.Width(), 28 * tabs, 1e-9);
  }
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(Cells(u"a\tb")));
  EXPECT_EQ(PLAdopt(QLTypesetterCreateLineWithOffset(typesetter, {0, 0}, 5))->object.Width(), 33);
}

// The default stops begin columns in either direction.
TEST(TabsTest, CountFromWhereTheTextBegins) {
  EXPECT_EQ(AdvanceOfTab(LineOf(Cells(u"\u05D0\tb"))->object), 18);
  EXPECT_EQ(AdvanceOfTab(LineOf(Cells(u"'a\tb", {{kQLParagraphStyleAttributeName, HangingStyle()}}))->object),
            18)
      << "the quotation mark hangs over the margin";
}

TEST(TabsTest, TakeNoRoomWhereTheLineBreaks) {
  const auto style = StyleWithStop(QLTextAlignment::Left, 100, nullptr);
  const auto typesetter = PLAdopt(
      QLTypesetterCreateWithAttributedString(Cells(u"ab\tcd\t", {{kQLParagraphStyleAttributeName, style}})));
  const auto widthOf = [&](PLRange range) {
    TLine line(typesetter->object.SharedStream());
    typesetter->object.FillLine(line, range, 60, 0);
    return line.Width();
  };
  EXPECT_EQ(widthOf({0, 3}), 20);
  EXPECT_EQ(widthOf({3, 3}), 60) << "at the paragraph's end it reaches the margin";
  EXPECT_EQ(PLAdopt(QLTypesetterCreateLine(typesetter, {0, 3}))->object.Width(), 100) << "there is no margin";
}

TEST(TabsTest, BreakTheLineWhereACentredColumnHasNoRoom) {
  const auto style = StyleWithStop(QLTextAlignment::Center, 80, nullptr);
  const auto text = Cells(u"ab\tcdefgh", {{kQLParagraphStyleAttributeName, style}});
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, 100), 3);
}

TEST(TabsTest, LeaveThoseWithoutRoomAlone) {
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(Cells(u"a\tb\tc\td")));
  TLine line(typesetter->object.SharedStream());
  typesetter->object.FillLine(line, {0, 7}, 50, 0);
  EXPECT_EQ(line.Width(), 40 + 18 + 18) << "the second tab goes beyond the margin, the third keeps its 0";
}

TEST(IntegerMetricsTest, RoundAdvances) {
  const auto lineIn = [](double size) {
    return LineOf(Cells(
        u"ab", {{kQLFontAttributeName, CellFont(size)}, {kQLIntegerMetricsAttributeName, kPLBooleanTrue}}));
  };
  EXPECT_EQ(lineIn(2.5)->object.Width(), 6);
  EXPECT_EQ(lineIn(2.4)->object.Width(), 4);
}

}  // namespace
