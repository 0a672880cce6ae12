// Rectangular frames, in cells of 10 points. Lines are 8 points high above the baseline and 2 below, with a
// gap of 1.
#include <gmock/gmock.h>
#include <plinth/PLAttributedString.h>

#include <limits>

#include "support/Canvas.h"
#include "support/Frames.h"

namespace {

using Style = QLParagraphStyleSpecifier;
using testing::ElementsAre;

const PLTypeRef kTrue = kPLBooleanTrue;

TEST(FrameTest, PlacesLinesAsTheFrameAttributesSay) {
  const struct {
    const char* why;
    std::u16string text;
    DRSize size;
    TPLRef<PLDictionary> attributes;
    std::string lines;
  } kCases[] = {
      {"from the top", u"ab cd\nef", {30, 100}, {}, "3 at 0,92; 3 at 0,81; 2 at 0,70"},
      {"no room for the third line", u"ab cd ef", {30, 31}, {}, "3 at 0,23; 3 at 0,12"},
      {"room but for a gap", u"ab cd ef", {30, 32}, {}, "3 at 0,24; 3 at 0,13; 2 at 0,2"},
      {"room but for rounding", u"ab cd ef", {30, 31.9999}, {}, "3 at 0,24; 3 at 0,13; 2 at 0,2"},
      {"descenders below the frame",
       u"ab cd ef",
       {30, 30},
       With({{kQLFrameHangingDescendersAttributeName, kTrue}}),
       "3 at 0,22; 3 at 0,11; 2 at 0,0"},
      {"no gap below the frame",
       u"ab cd ef",
       {30, 32},
       With({{kQLFrameHangingLeadingAttributeName, kPLBooleanFalse}}),
       "3 at 0,24; 3 at 0,13"},
      {"a border",
       u"ab cd",
       {34, 104},
       With({{kQLFramePathWidthAttributeName, PLNumber::Make(4)}}),
       "3 at 2,94; 2 at 2,83"},
      {"a border that leaves nothing",
       u"ab",
       {34, 104},
       With({{kQLFramePathWidthAttributeName, PLNumber::Make(40)}}),
       ""},
      {"columns from the right",
       u"ab cd",
       {100, 30},
       With({{kQLFrameProgressionAttributeName, PLNumber::Make(kQLFrameProgressionRightToLeft)}}),
       "3 at 92,30; 2 at 81,30"},
      {"columns from the left",
       u"ab cd",
       {100, 30},
       With({{kQLFrameProgressionAttributeName, PLNumber::Make(kQLFrameProgressionLeftToRight)}}),
       "3 at 2,30; 2 at 13,30"},
      {"the last line takes the rest of its paragraph",
       u"ab cd ef\nab cd",
       {200, 100},
       With({{kQLFrameMaximumNumberOfLinesAttributeName, PLNumber::Make(1)}}),
       "9 at 0,92; 5 at 0,81"},
      {"a limit that is none",
       u"ab cd",
       {30, 100},
       With({{kQLFrameMaximumNumberOfLinesAttributeName,
              PLNumber::Make(std::numeric_limits<int64_t>::min())}}),
       "3 at 0,92; 2 at 0,81"},
  };
  for (const auto& [why, text, size, attributes, lines] : kCases) {
    const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(Cells(text)));
    const auto frame =
        PLAdopt(QLFramesetterCreateFrame(framesetter, {}, RectPath({{7, 9}, size}), attributes));
    EXPECT_EQ(LinesOf(frame), lines) << why;
  }
}

TEST(FrameTest, PlacesLinesAsTheirParagraphsSay) {
  const struct {
    const char* why;
    std::u16string text;
    std::vector<StyleSetting> style;
    std::string lines;
  } kCases[] = {
      {"indents",
       u"ab cd ef",
       {{Style::FirstLineHeadIndent, 20}, {Style::HeadIndent, 5}},
       "3 at 20,92; 5 at 5,81"},
      {"an end from the left",
       u"ab cd",
       {{Style::HeadIndent, 10}, {Style::TailIndent, 40}},
       "3 at 0,92; 2 at 10,81"},
      {"an end from the right", u"ab cd", {{Style::TailIndent, -20}}, "3 at 0,92; 2 at 0,81"},
      {"right", u"ab cd ef", {{Style::Alignment, 1}}, "6 at 10,92; 2 at 40,81"},
      {"centre", u"ab cd ef", {{Style::Alignment, 2}}, "6 at 5,92; 2 at 20,81"},
      {"natural, to the right", u"\u05D0\u05D1 \u05D2\u05D3 \u05D4", {}, "6 at 10,92; 1 at 50,81"},
      {"the last line of a justified paragraph",
       u"\u05D0\u05D1 \u05D2\u05D3 \u05D4",
       {{Style::Alignment, 3}},
       "6 at 0,92; 1 at 50,81"},
      {"a justified line in which nothing grows",
       u"\u05D0 \u05D1\u05D2\u05D3\u05D4\u05D5\u05D6",
       {{Style::Alignment, 3}},
       "2 at 50,92; 6 at 0,81"},
      {"against the direction", u"ab cd ef", {{Style::Alignment, 5}}, "6 at 10,92; 2 at 40,81"},
      {"an indent at the right", u"\u05D0\u05D1 \u05D2", {{Style::FirstLineHeadIndent, 10}}, "4 at 10,92"},
      {"an end at the left", u"\u05D0\u05D1 \u05D2", {{Style::TailIndent, -10}}, "4 at 20,92"},
      {"an end from the right", u"\u05D0\u05D1 \u05D2", {{Style::TailIndent, 50}}, "4 at 20,92"},
      {"between letters", u"abcdefgh", {{Style::LineBreakMode, 1}}, "6 at 0,92; 2 at 0,81"},
      {"cut off", u"ab cd ef gh\ni", {{Style::LineBreakMode, 2}}, "12 at 0,92; 1 at 0,81"},
      {"space between paragraphs",
       u"a\nb\nc",
       {{Style::ParagraphSpacing, 3}, {Style::ParagraphSpacingBefore, 5}},
       "2 at 0,92; 2 at 0,73; 1 at 0,54"},
      {"no negative space", u"a\nb", {{Style::ParagraphSpacingBefore, -5}}, "2 at 0,92; 1 at 0,81"},
  };
  for (const auto& [why, text, settings, lines] : kCases) {
    const auto style = TPLBase_NEW<QLParagraphStyle>();
    for (const StyleSetting& setting : settings) Set(*style, setting);
    const auto cells = Cells(text, {{kQLParagraphStyleAttributeName, style.get()}});
    EXPECT_EQ(LinesOf(FrameOf(cells, {60, 100})), lines) << why;
    EXPECT_EQ(LinesOf(FrameOf(cells, {60, 100}, With({{kQLFrameForceNonRectPathAttributeName, kTrue}}))),
              lines)
        << why << ", in a path";
  }
}

// What is left out neither takes room nor ends the frame.
TEST(FrameTest, MeasuresTruncatedLinesAsTheyAreShown) {
  const auto style = TPLBase_NEW<QLParagraphStyle>();
  Set(*style, {Style::LineBreakMode, 4});
  const auto text = Cells(u"ab cd ef\ngh", {{kQLParagraphStyleAttributeName, style.get()}});
  text->setAttribute({6, 2}, kQLFontAttributeName, CellFont(30));
  const auto asPath = With({{kQLFrameForceNonRectPathAttributeName, kTrue}});
  EXPECT_EQ(LinesOf(FrameOf(text, {50, 21})), "9 at 0,13; 2 at 0,2");
  EXPECT_EQ(LinesOf(FrameOf(text, {50, 21}, asPath)), "9 at 0,13; 2 at 0,2");
  EXPECT_EQ(LinesOf(FrameOf(text, {5, 21})), "9 at 0,13; 2 at 0,2") << "no room for an ellipsis";
}

// --- Text that is poured into frames of any size

TPLRef<PLMutableAttributedString> MixedText() {
  auto text = Cells(
      u"One (two) three\tfour e\u0301 five.\n\u05D0\u05D1 \u05D2\u05D3\u05D4 12,5 \u05D5\u05D6 six "
      u"\u05D7.\r\n\nSeven"
      u" eight  nine\u2028ten, eleventh twelfth\n");
  text->setAttribute({4, 30}, kQLFontAttributeName, CellFont(13));
  text->setAttribute({60, 9}, kQLBaselineOffsetAttributeName, PLNumber::Make(4.5));
  const auto style = TPLBase_NEW<QLParagraphStyle>();
  for (const StyleSetting& setting : {StyleSetting{Style::FirstLineHeadIndent, 12},
                                      {Style::TailIndent, -3},
                                      {Style::ParagraphSpacing, 5},
                                      {Style::Alignment, 3}})
    Set(*style, setting);
  text->setAttribute({30, 40}, kQLParagraphStyleAttributeName, style.get());
  return text;
}

// Lines that hold more than one character have room for it, but for the white space at their ends.
void ExpectInside(const TFrame& frame, DRSize size) {
  for (size_t i = 0; i < frame.LineOrigins().size(); ++i) {
    const TLine& line = frame.GetLineAtIndex(PLIndex(i))->object;
    const DRPoint origin = frame.LineOrigins()[i];
    const DRRect bounds = line.GetBounds(kQLLineBoundsNoLeading | kQLLineBoundsNoTrailingWhitespace);
    EXPECT_GE(origin.y, line.Descent() - 0.5) << "line " << i;
    EXPECT_LE(origin.y + line.Ascent(), size.height + 0.5) << "line " << i;
    const PLIndex characters = line.StringRange().length - line.GetTrailingWhitespace().characters;
    if (characters < 2) continue;
    EXPECT_GE(origin.x + bounds.origin.x, -0.001) << "line " << i;
    EXPECT_LE(origin.x + bounds.origin.x + bounds.size.width, size.width + 0.001) << "line " << i;
  }
}

TEST(FrameTest, HoldsTheTextInOrderAtAnySize) {
  const auto text = MixedText();
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  for (int i = 0; i < 200; ++i) {
    const DRSize size{20 + i * 1.37, 24 + i * 37 % 200 * 0.71};
    SCOPED_TRACE(testing::Message() << size.width << " x " << size.height);
    const auto path = RectPath({{0.1, 0.3}, size});
    PLIndex start = 0;
    while (start < text->length()) {
      const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {start, 0}, path, nullptr));
      const PLRange visible = frame->object.VisibleStringRange();
      ASSERT_EQ(visible.location, start);
      ASSERT_GT(visible.length, 0);
      for (const PLTypeRef line : *frame->object.Lines()) {
        ASSERT_EQ(QLLineGetStringRange(PLCast<QLLine>(line)).location, start);
        start = QLLineGetStringRange(PLCast<QLLine>(line)).end();
      }
      ASSERT_EQ(start, visible.end());
      ExpectInside(frame->object, size);
    }

    PLRange fit;
    const DRSize needed =
        QLFramesetterSuggestFrameSizeWithConstraints(framesetter, {}, nullptr, {size.width, 0}, &fit);
    EXPECT_EQ(fit, (PLRange{0, text->length()}));
    const auto frame =
        PLAdopt(QLFramesetterCreateFrame(framesetter, {}, RectPath({{0.1, 0.3}, needed}), nullptr));
    EXPECT_EQ(frame->object.VisibleStringRange(), fit);
  }
}

TEST(FrameTest, SuggestsTheSizeThatLinesNeed) {
  const struct {
    const char* why;
    std::u16string text;
    std::vector<StyleSetting> style;
    TPLRef<PLDictionary> attributes;
    DRSize constraints, size;
    PLIndex fit;
  } kCases[] = {
      {"all on one line", u"ab cd", {}, {}, {0, 0}, {50, 10}, 5},
      {"any limit that is none", u"ab cd", {}, {}, {NAN, -1}, {50, 10}, 5},
      {"spaces at the ends of lines need no room", u"ab cd  ef", {}, {}, {65, 0}, {50, 21}, 9},
      {"but tabs there do", u"a\t\t\nb \t", {}, {}, {0, 0}, {56, 21}, 7},
      {"up to the margin", u"abc \tdef", {}, {}, {60, 0}, {60, 21}, 8},
      {"but not where a line ends without wrapping", u"a\t\u2028b", {}, {}, {0, 0}, {28, 21}, 4},
      {"but do where lines end anywhere", u"ab  cd", {{Style::LineBreakMode, 1}}, {}, {45, 0}, {40, 21}, 6},
      {"what fits", u"ab cd ef", {}, {}, {30, 25}, {20, 21}, 6},
      {"nothing fits", u"ab cd ef", {}, {}, {30, 5}, {0, 0}, 0},
      {"indents",
       u"ab cd",
       {{Style::FirstLineHeadIndent, 7}, {Style::TailIndent, -5}},
       {},
       {0, 0},
       {62, 10},
       5},
      {"parts of points",
       u"ab",
       {{Style::LineHeightMultiple, 1.25}},
       With({{kQLFrameIntegerLineMetricsAttributeName, kPLBooleanFalse}}),
       {0, 0},
       {20, 12.5},
       2},
      {"a border",
       u"ab cd",
       {},
       With({{kQLFramePathWidthAttributeName, PLNumber::Make(10)}}),
       {60, 0},
       {60, 20},
       5},
      {"down the page",
       u"ab cd",
       {},
       With({{kQLFrameProgressionAttributeName, PLNumber::Make(kQLFrameProgressionRightToLeft)}}),
       {0, 30},
       {28, 20},
       5},
  };
  for (const auto& [why, text, settings, attributes, constraints, size, fit] : kCases) {
    const auto style = TPLBase_NEW<QLParagraphStyle>();
    for (const StyleSetting& setting : settings) Set(*style, setting);
    const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(
        Cells(text, {{kQLParagraphStyleAttributeName, style.get()}})));
    PLRange range{-1, -1};
    const DRSize suggested =
        QLFramesetterSuggestFrameSizeWithConstraints(framesetter, {}, attributes, constraints, &range);
    EXPECT_NEAR(suggested.width, size.width, 0.001) << why;
    EXPECT_NEAR(suggested.height, size.height, 0.001) << why;
    EXPECT_EQ(range.length, fit) << why;
  }
  const auto quoted = Cells(u"\u2018ab", {{kQLParagraphStyleAttributeName, HangingStyle()}});
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(quoted));
  EXPECT_EQ(QLFramesetterSuggestFrameSizeWithConstraints(framesetter, {}, nullptr, {}, nullptr).width, 20)
      << "a quote in the margin";
  const auto columns = PLAdopt(QLFramesetterCreateWithAttributedString(Cells(u"ab\tcd")));
  EXPECT_EQ(QLFramesetterSuggestFrameSizeWithConstraints(columns, {0, 3}, nullptr, {}, nullptr).width, 20)
      << "a part of the text that ends in a tab";
}

TEST(FrameTest, SuggestsRoomForWhateverMayNotHang) {
  for (const int progression : {0, 1, 2}) {
    for (const PLTypeRef descenders : {kPLBooleanTrue, kPLBooleanFalse}) {
      for (const PLTypeRef leading : {kPLBooleanTrue, kPLBooleanFalse}) {
        for (const double spacing : {0, -5}) {
          const auto style = TPLBase_NEW<QLParagraphStyle>();
          Set(*style, {Style::LineSpacingAdjustment, spacing});
          const auto text = Cells(u"ab cd ef", {{kQLParagraphStyleAttributeName, style.get()},
                                                {kQLFontAttributeName, CellFont(12)}});
          const auto attributes = With({{kQLFrameProgressionAttributeName, PLNumber::Make(progression)},
                                        {kQLFrameHangingDescendersAttributeName, descenders},
                                        {kQLFrameHangingLeadingAttributeName, leading}});
          const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
          const DRSize limits = progression == 0 ? DRSize{40, 0} : DRSize{0, 40};
          const DRSize size =
              QLFramesetterSuggestFrameSizeWithConstraints(framesetter, {}, attributes, limits, nullptr);
          const auto frame =
              PLAdopt(QLFramesetterCreateFrame(framesetter, {}, RectPath({{7, 9}, size}), attributes));
          EXPECT_EQ(QLFrameGetVisibleStringRange(frame).length, text->length())
              << "progression " << progression << ", hanging descenders " << PLIsTrue(descenders)
              << ", hanging leading " << PLIsTrue(leading) << ", spacing " << spacing;
        }
      }
    }
  }
}

// --- Truncation and justification

TEST(FrameTest, SaysThatTheTextGoesOn) {
  const auto lastLine = [](std::u16string_view text, DRSize size, double mode = 0) {
    const auto none = PLNumber::Make(0);
    const auto style = TPLBase_NEW<QLParagraphStyle>();
    Set(*style, {Style::LineBreakMode, mode});
    const auto frame = FrameOf(Cells(text, {{kQLParagraphStyleAttributeName, style}}), size,
                               With({{kQLFrameMaximumNumberOfLinesAttributeName, none}}));
    const auto& placed = frame->object;
    const TLine& line = placed.GetLineAtIndex(placed.Lines()->count() - 1)->object;
    std::string shown;
    for (PLIndex i = 0; i < line.RunCount(); ++i) {
      const TStorageRange& glyphs = line.RunAt(i).storageRange;
      for (PLIndex glyph = 0; glyph < glyphs.Length(); ++glyph)
        shown +=
            glyphs.GlyphAt(glyph) == kCellEllipsis ? '~' : char(text[size_t(glyphs.StringIndexAt(glyph))]);
    }
    return shown;
  };
  EXPECT_EQ(lastLine(u"ab cd ef gh", {60, 25}), "ef gh");
  EXPECT_EQ(lastLine(u"ab cd ef gh", {60, 12}), "ab cd~");
  EXPECT_EQ(lastLine(u"ab cd\nef gh", {60, 12}), "ab cd~");
  EXPECT_EQ(lastLine(u"ab cde\nef gh", {60, 12}), "ab cd~");
  constexpr double kTruncatingTail = 4;
  EXPECT_EQ(lastLine(u"ab cde\nef gh", {60, 12}, kTruncatingTail), "ab cd~");
  EXPECT_EQ(lastLine(u"ab cdefg\nef gh", {65, 12}, kTruncatingTail), "ab cd~");
}

TEST(FrameTest, AlignsTheLineThatSaysSo) {
  const struct {
    std::u16string text;
    double alignment, start, end;
    const char* why;
  } kCases[] = {
      {u"ab cd ef gh", 1, 5, 65, "right"},
      {u"אבגד הוזח טי", 4, 15, 65, "natural"},
      {u"abc\ndef", 2, 12.5, 52.5, "centre"},
      {u"ab cde\nfgh", 1, 5, 65, "with the ellipsis of a whole paragraph"},
      {u"אב גדה\nוזח", 0, 0, 60, "with one at the left"},
  };
  for (const auto& [text, alignment, start, end, why] : kCases) {
    const auto style = TPLBase_NEW<QLParagraphStyle>();
    Set(*style, {Style::Alignment, alignment});
    const auto frame = FrameOf(Cells(text, {{kQLParagraphStyleAttributeName, style}}), {65, 12},
                               With({{kQLFrameMaximumNumberOfLinesAttributeName, PLNumber::Make(0)}}));
    ASSERT_EQ(frame->object.Lines()->count(), 1) << why;
    const double origin = frame->object.LineOrigins()[0].x;
    EXPECT_EQ(origin, start) << why;
    EXPECT_EQ(origin + frame->object.GetLineAtIndex(0)->object.Width(), end) << why;
  }
}

// --- Drawing

// The first and the last column with ink, and the first and the last row.
std::string InkOf(const Canvas& canvas) {
  int left = 100, right = -1, bottom = 100, top = -1;
  for (int y = 0; y < 100; ++y) {
    const std::string row = canvas.row(y);
    const size_t first = row.find_first_not_of('.');
    if (first == std::string::npos) continue;
    left = std::min(left, int(first));
    right = std::max(right, int(row.find_last_not_of('.')));
    bottom = std::min(bottom, y);
    top = y;
  }
  return testing::PrintToString(std::vector{left, right, bottom, top});
}

// The letters are 6 points wide and 7 high.
TEST(FrameTest, DrawsItsLinesInTheirPlaces) {
  const DRRect rect{{20, 30}, {45, 40}};
  const auto style = TPLBase_NEW<QLParagraphStyle>();
  Set(*style, {Style::LineBreakMode, 2});
  const auto clipped = Cells(u"abcdefghijk", {{kQLParagraphStyleAttributeName, style.get()}});
  const auto down =
      With({{kQLFrameProgressionAttributeName, PLNumber::Make(kQLFrameProgressionRightToLeft)}});
  const struct {
    const char* why;
    TPLRef<PLMutableAttributedString> text;
    TPLRef<PLDictionary> attributes;
    std::string ink;
  } kCases[] = {
      {"two lines", Cells(u"abcdef"), {}, "{ 20, 55, 51, 68 }"},
      {"a line that is cut off", clipped, {}, "{ 20, 64, 62, 68 }"},
      {"down the page", Cells(u"abcdef"), down, "{ 46, 63, 34, 69 }"},
      {"a column that is cut off", clipped, down, "{ 57, 63, 34, 69 }"},
  };
  for (const auto& [why, text, attributes, ink] : kCases) {
    const Canvas canvas(100, 100);
    const auto frame = FrameOf(text, RectPath(rect), attributes);
    const DRAffineTransform before = DRContextGetCTM(canvas.context);
    QLFrameDraw(frame, canvas.context);
    EXPECT_EQ(DRContextGetCTM(canvas.context), before) << why;
    EXPECT_EQ(InkOf(canvas), ink) << why;
    QLFrameDraw(frame, nullptr);
  }
}

TEST(FrameTest, LeavesTheTextPositionBehindItsLastLine) {
  const auto text = Cells(std::u16string(300, u'\n') + u"ab");
  const Canvas canvas(10, 10);
  QLFrameDraw(FrameOf(text, RectPath({{20, 100}, {50, 9000}})), canvas.context);
  EXPECT_EQ(DRContextGetTextPosition(canvas.context).x, 40);
}

// Translucent backgrounds show where two of them overlap, too.
TEST(FrameTest, HasNoStripesBetweenHighlightedLines) {
  constexpr int kSide = 200;
  const auto half = PLAdopt(DRColorCreateSRGB(0, 1, 0, 0.5));
  for (const int progression :
       {kQLFrameProgressionTopToBottom, kQLFrameProgressionRightToLeft, kQLFrameProgressionLeftToRight}) {
    for (const double size : {10.0, 11.0, 12.4, 17.0}) {
      for (const double scale : {1.0, 1.5, 2.0}) {
        for (const PLIndex start : {0, 1}) {
          const auto text = Cells(
              u"   \n   \n   ", {{kQLFontAttributeName, CellFont(size)},
                                 {kQLForegroundColorAttributeName, PLAdopt(DRColorCreateSRGB(0, 0, 0, 0))}});
          text->setAttribute({start, 11 - start}, kQLBackgroundColorAttributeName, half);
          const Canvas canvas(kSide, kSide);
          DRContextScaleCTM(canvas.context, scale, scale);
          QLFrameDraw(FrameOf(text, RectPath({{0, 0}, {95, 95}}),
                              With({{kQLFrameProgressionAttributeName, PLNumber::Make(progression)}})),
                      canvas.context);
          // Across the lines, through the second letters.
          const auto pixel = [&](int i) {
            return progression == kQLFrameProgressionTopToBottom ? canvas(int(1.5 * size * scale), i)
                                                                 : canvas(i, int((95 - 1.5 * size) * scale));
          };
          int filled = 0, changes = 0;
          for (int i = 1; i < kSide; ++i) {
            filled += pixel(i) != kNothing;
            changes += pixel(i) != pixel(i - 1);
          }
          EXPECT_GT(filled, 2.9 * size * scale) << size << " x " << scale;
          EXPECT_LE(changes, 2) << size << " x " << scale << ", " << progression;
        }
      }
    }
  }
}

TEST(FrameTest, HasSelectionsThatMeet) {
  for (const double size : {11.0, 12.4, 17.0, 19.5}) {
    const auto text =
        PLMake<PLMutableAttributedString>(PLString::Make(u"ab\ncd").get(), InFont(DejaVuSans(size)));
    const auto frame = FrameOf(text, RectPath({{0, 0}, {95, 95}}));
    const auto boxOf = [&](PLIndex index) {
      const QLLine* const line = frame->object.GetLineAtIndex(index);
      const auto path = PLAdopt(QLLineCopyHighlightPathForStringRange(line, QLLineGetStringRange(line)));
      return DRRectOffset(path->bounds(), 0, frame->object.LineOrigins()[size_t(index)].y);
    };
    EXPECT_NEAR(boxOf(0).origin.y, boxOf(1).origin.y + boxOf(1).size.height, 1e-6) << size;
  }
}

TEST(FrameTest, ShowsDescendersOverTheNextHighlight) {
  const auto style = TPLBase_NEW<QLParagraphStyle>();
  for (const auto limit : {Style::MinimumLineHeight, Style::MaximumLineHeight}) Set(*style, {limit, 12});
  const auto text =
      PLMake<PLMutableAttributedString>(PLString::Make(u"ggg ggg").get(), InFont(DejaVuSans(20)));
  text->setAttribute({0, 7}, kQLParagraphStyleAttributeName, style);
  const auto drawn = [&] {
    Canvas canvas(50, 60);
    QLFrameDraw(FrameOf(text, RectPath({{0, 0}, {50, 50}})), canvas.context);
    return canvas;
  };
  const Canvas plain = drawn();
  text->setAttribute({4, 3}, kQLBackgroundColorAttributeName, PLAdopt(DRColorCreateSRGB(0, 1, 0, 1)));
  const Canvas highlighted = drawn();
  constexpr uint32_t kBlack = 0xFF000000;
  for (int x = 0; x < 50; ++x)
    for (int y = 0; y < 60; ++y)
      EXPECT_TRUE(plain(x, y) != kBlack || highlighted(x, y) == kBlack) << x << ", " << y;
}

// --- Framesetters

TEST(FramesetterTest, RefusesWhatTheTextLacks) {
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(Cells(u"abcd")));
  const auto path = RectPath({{0, 0}, {100, 100}});
  const auto lengthOf = [&](PLRange range) {
    const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, range, path, nullptr));
    return frame ? QLFrameGetStringRange(frame).length : -1;
  };
  EXPECT_EQ(lengthOf({1, 0}), 3);
  EXPECT_EQ(lengthOf({1, 2}), 2);
  EXPECT_EQ(lengthOf({4, 0}), 0);
  for (const PLRange range : {PLRange{0, 5}, {5, 0}, {-1, 2}, {1, -1}, {1, PLIndex(~0ul >> 1)}}) {
    EXPECT_EQ(lengthOf(range), -1);
    PLRange fit{7, 7};
    EXPECT_EQ(QLFramesetterSuggestFrameSizeWithConstraints(framesetter, range, nullptr, {}, &fit), DRSize());
    EXPECT_EQ(fit, (PLRange{7, 7}));
  }
  EXPECT_EQ(QLFramesetterCreateFrame(framesetter, {}, nullptr, nullptr), nullptr);
  EXPECT_EQ(QLFramesetterCreateFrame(nullptr, {}, path, nullptr), nullptr);
  EXPECT_EQ(QLFramesetterCreateWithAttributedString(nullptr), nullptr);
}

TEST(FramesetterTest, TakesTextFromWhereverItIs) {
  const auto path = RectPath({{0, 0}, {30, 100}});
  const auto text = Cells(u"ab cd");
  const auto ofText = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  const auto ofTypesetter = PLAdopt(QLFramesetterCreateWithTypesetter(typesetter));
  const auto ofProvider = PLAdopt(QLFramesetterCreateWithUniCharProvider(
      [](PLIndex index, PLIndex* count, PLDictionaryRef* attributes, void* text) -> const char16_t* {
        const auto& string = *static_cast<const PLAttributedString*>(text);
        *count = string.length() - index;
        *attributes = PLAttributedStringGetAttributes(&string, 0, nullptr);
        return index < string.length() ? PLAttributedStringGetString(&string)->units() + index : nullptr;
      },
      nullptr, text));
  TPLRef<PLString> visible;
  for (const QLFramesetter* framesetter : {ofText.get(), ofTypesetter.get(), ofProvider.get()}) {
    const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {}, path, nullptr));
    EXPECT_EQ(LinesOf(frame), "3 at 0,92; 2 at 0,81");
    visible = PLAdopt(QLFrameCopyVisibleString(frame));
    EXPECT_EQ(Text(visible.get()), "ab cd");
  }
  EXPECT_EQ(QLFramesetterGetTypesetter(ofTypesetter), typesetter);
  EXPECT_EQ(QLFramesetterGetTypesetter(ofProvider), nullptr);
  EXPECT_TRUE(QLFramesetterGetTypesetter(ofText));
  EXPECT_EQ(QLFramesetterGetTypesetter(ofText), QLFramesetterGetTypesetter(ofText));
}

TEST(FrameTest, EqualsAFrameWithTheSameLines) {
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(Cells(u"ab cd")));
  const auto frameWith = [&](int width) {
    const auto attributes = PLDictionary::Make({{kQLFramePathWidthAttributeName, PLNumber::Make(width)}});
    return PLAdopt(QLFramesetterCreateFrame(framesetter, {}, RectPath({{0, 0}, {100, 100}}), attributes));
  };
  EXPECT_TRUE(PLEqual(frameWith(2), frameWith(2)));
  EXPECT_FALSE(PLEqual(frameWith(2), frameWith(3)));
}

TEST(FrameTest, HasAPathOfItsOwn) {
  const auto path = PLAdopt(DRPathCreateMutable());
  DRPathAddRect(path, {{0, 0}, {50, 50}});
  const auto frame = FrameOf(Cells(u"ab"), path);
  DRPathAddRect(path, {{50, 50}, {50, 50}});
  EXPECT_EQ(DRPathGetBoundingBox(QLFrameGetPath(frame)).size, (DRSize{50, 50}));
}

TEST(FrameTest, CopiesTheOriginsAskedFor) {
  const auto frame = FrameOf(Cells(u"a\nb\nc"), {100, 100});
  const auto heights = [&](PLRange range) {
    DRPoint origins[4] = {};
    QLFrameGetLineOrigins(frame, range, origins);
    return std::vector{origins[0].y, origins[1].y, origins[2].y};
  };
  EXPECT_THAT(heights({0, 0}), ElementsAre(92, 81, 70));
  EXPECT_THAT(heights({1, 1}), ElementsAre(81, 0, 0));
  for (const PLRange range : {PLRange{-1, 2}, {3, 0}, {2, 2}, {1, PLIndex(~0ul >> 1)}})
    EXPECT_THAT(heights(range), ElementsAre(0, 0, 0));
}

}  // namespace
