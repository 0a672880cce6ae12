// Where a path has room, and the frames that fill it, in cells of 10 points.
#include <gmock/gmock.h>
#include <quillet/QLRubyAnnotation.h>

#include <cmath>
#include <limits>

#include "frames/TPathProcessor.h"
#include "platform/plinth/PLLog.h"
#include "support/Frames.h"
#include "support/InstalledFonts.h"

namespace {

TPLRef<DRPath> Circle(DRPoint center, double radius) {
  return PLAdopt(DRPathCreateWithEllipseInRect(
      {{center.x - radius, center.y - radius}, {2 * radius, 2 * radius}}, nullptr));
}

// Rectangles as "from-to" on the x axis, or for vertical lines on the y axis.
std::string Spans(PLArrayRef owned, bool vertical = false) {
  const auto rects = PLAdopt(owned);
  std::string text;
  for (const PLTypeRef element : *rects) {
    DRRect rect;
    EXPECT_TRUE(DRRectMakeWithDictionary(PLCast<PLDictionary>(element), &rect));
    const double start = vertical ? rect.origin.y : rect.origin.x;
    const double length = vertical ? rect.size.height : rect.size.width;
    char span[60];
    std::snprintf(span, sizeof span, "%s%.3g to %.3g", text.empty() ? "" : ", ", start + 0.0,
                  start + length + 0.0);
    text += span;
  }
  return text;
}

TEST(PathTest, FindsTheFreePartsOfABand) {
  const auto square = RectPath({{0, 0}, {100, 100}});
  const auto twoSquares = RectPath({{0, 0}, {40, 100}});
  twoSquares->addRect({{60, 0}, {40, 100}});
  const auto squareInSquare = RectPath({{0, 0}, {100, 100}});
  squareInSquare->addRect({{40, 0}, {20, 100}});
  const auto bow = PLMake<DRPath>();  // it crosses itself in the middle
  for (const DRPoint point : {DRPoint{0, 0}, {100, 100}, {100, 0}, {0, 100}})
    bow->elements().empty() ? bow->move(point) : bow->line(point);
  bow->close();
  const auto reopened = RectPath({{0, 0}, {100, 100}});
  reopened->line({0, 50});             // goes on from the corner where the square was closed
  const auto open = PLMake<DRPath>();  // two squares without their left sides
  for (const double x : {0, 60}) {
    open->move({x, 0});
    for (const DRPoint point : {DRPoint{x + 40, 0}, {x + 40, 100}, {x, 100}}) open->line(point);
  }
  const auto endless = PLMake<DRPath>();
  endless->move({NAN, 0});
  endless->line({INFINITY, 100});
  endless->line({0, -INFINITY});
  endless->close();

  const auto winding = PLDictionary::Make(
      {{kQLFramePathFillRuleAttributeName, PLNumber::Make(kQLFramePathFillWindingNumber)}});
  const auto wide = PLDictionary::Make({{kQLFramePathWidthAttributeName, PLNumber::Make(10)}});
  const auto wideHole = PLDictionary::Make({{kQLFramePathClippingPathAttributeName, Circle({50, 50}, 20)},
                                            {kQLFramePathWidthAttributeName, PLNumber::Make(10)}});
  const struct {
    const char* why;
    TPLRef<DRPath> path;
    TPLRef<PLDictionary> attributes;
    std::vector<TPLRef<const PLObject>> clipping;
    double y0, y1;
    std::string spans;
  } kCases[] = {
      {"a square", square, nullptr, {}, 10, 20, "0 to 100"},
      {"a band upside down", square, nullptr, {}, 20, 10, "0 to 100"},
      {"a band along its edge", square, nullptr, {}, 0, 10, "0 to 100"},
      {"a band over its edge", square, nullptr, {}, 95, 105, ""},
      {"a band beside it", square, nullptr, {}, 105, 115, ""},
      {"a border", square, wide, {}, 10, 20, "5 to 95"},
      {"a band in the border", square, wide, {}, 2, 12, ""},
      {"a circle", Circle({50, 50}, 50), nullptr, {}, 45, 55, "0.504 to 99.5"},
      {"two parts", twoSquares, nullptr, {}, 10, 20, "0 to 40, 60 to 100"},
      {"a hole", squareInSquare, nullptr, {}, 10, 20, "0 to 40, 60 to 100"},
      {"no hole by the other rule", squareInSquare, winding, {}, 10, 20, "0 to 40, 40 to 60, 60 to 100"},
      {"a path that crosses itself", bow, nullptr, {}, 10, 20, "0 to 10, 90 to 100"},
      {"something in the way", square, nullptr, {Circle({50, 50}, 20)}, 45, 55, "0 to 30, 70 to 100"},
      {"with a border", square, nullptr, {wideHole}, 45, 55, "0 to 25, 75 to 100"},
      {"something larger", square, nullptr, {Circle({50, 50}, 200)}, 45, 55, ""},
      {"a path that goes on after its end", reopened, nullptr, {}, 10, 20, "0 to 100"},
      {"outlines left open", open, nullptr, {}, 10, 20, "0 to 40, 60 to 100"},
      {"open outlines in the way", square, nullptr, {open}, 10, 20, "40 to 60"},
      {"an empty path", PLMake<DRPath>(), nullptr, {}, 45, 55, ""},
      {"no numbers", endless, wide, {}, 45, 55, ""},
      {"no number in the way", square, nullptr, {endless}, 45, 55, "0 to 100"},
      {"a band of no numbers", square, nullptr, {}, NAN, INFINITY, ""},
  };
  for (const auto& [why, path, attributes, clipping, y0, y1, spans] : kCases) {
    const auto paths = PLArray::Make(clipping);
    EXPECT_EQ(Spans(QLFramesetterCreateDRRectArray(path, attributes, paths, y0, y1)), spans) << why;
  }
  const auto hole = RectPath({{40, 30}, {20, 20}});
  EXPECT_EQ(
      Spans(QLFramesetterCreateDRRectArrayVertical(square, nullptr, PLArray::Make({hole.get()}), 35, 45),
            true),
      "0 to 30, 50 to 100");
}

TEST(PathTest, IgnoresWhatIsNoPath) {
  std::vector<std::string> messages;
  PLLogSetSink([&](PLLogLevel, const std::string& message) { messages.push_back(message); });
  const auto hole = RectPath({{40, 30}, {20, 20}});
  const auto paths = PLArray::Make({PLNumber::Make(1).get(), PLDictionary::Make({}).get(), hole.get()});
  EXPECT_EQ(Spans(QLFramesetterCreateDRRectArray(RectPath({{0, 0}, {100, 100}}), nullptr, paths, 35, 45)),
            "0 to 40, 60 to 100");
  const auto frame =
      FrameOf(Cells(u"ab"), {100, 100}, With({{kQLFramePathClippingPathAttributeName, PLSTR("circle")}}));
  EXPECT_EQ(LinesOf(frame), "2 at 0,92");
  EXPECT_EQ(messages.size(), 2u);
  PLLogSetSink({});
}

TEST(PathTest, FindsAPlaceForARectangle) {
  const auto square = RectPath({{0, 0}, {100, 100}});
  const auto bar = RectPath({{0, 40}, {100, 10}});
  const auto slab = RectPath({{0, 0.1}, {100, 1}});
  const struct {
    const char* why;
    TPLRef<DRPath> path, obstacle;
    bool upward;
    double y, height, width;
    double position;  // below 0: none
  } kCases[] = {
      {"where it is", square, nullptr, true, 10, 20, 50, 10},
      {"over a bar", square, bar, true, 35, 20, 50, 50},
      {"under a bar", square, bar, false, 60, 20, 50, 60},
      {"under a bar in the way", square, bar, false, 45, 20, 50, 20},
      {"no room over the bar", square, bar, true, 35, 60, 50, -1},
      {"too wide", square, nullptr, true, 10, 20, 101, -1},
      {"too high", square, nullptr, true, 10, 101, 50, -1},
      {"higher up in a circle", Circle({50, 50}, 50), nullptr, true, 0, 10, 58, 10},
      {"out of the path", square, nullptr, true, -10, 20, 50, -1},
      {"no number", square, nullptr, true, NAN, 20, 50, -1},
      {"a height that rounds to an overlap", square, slab, false, 0.2, 1.1, 50, -1},
  };
  for (const auto& [why, path, obstacle, upward, y, height, width, expected] : kCases) {
    const auto clipping = obstacle ? PLArray::Make({obstacle.get()}) : nullptr;
    double position = -1;
    QLFramesetterFindRectPosition(path, nullptr, clipping, upward, &position, y, height, width);
    EXPECT_EQ(position, expected) << why;
  }
}

TEST(PathTest, FillsFramesBandByBand) {
  const std::u16string text = u"ab cd ef gh ij kl mn op";
  const std::u16string hebrew = u"\u05D0\u05D1 \u05D2\u05D3 \u05D4\u05D5 \u05D6\u05D7";
  const auto square = RectPath({{7, 9}, {100, 100}});
  const auto columns = RectPath({{7, 9}, {30, 24}});
  columns->addRect({{67, 9}, {30, 24}});
  const auto slivers = RectPath({{7, 9}, {5, 24}});
  slivers->addRect({{67, 9}, {30, 24}});
  const auto hole = RectPath({{37, 0}, {40, 98}});
  const auto verticalHole = RectPath({{0, 39}, {98, 40}});
  const struct {
    const char* why;
    std::u16string text;
    const DRPath* path;
    TPLRef<PLDictionary> attributes;
    std::string lines;
  } kCases[] = {
      {"a rectangle as any other path", u"ab cd ef", columns, {}, "3 at 0,16; 3 at 60,16; 2 at 0,5"},
      {"from the right", hebrew, columns, {}, "3 at 70,16; 3 at 10,16; 3 at 70,5; 2 at 10,5"},
      {"no room for a letter", u"ab cd", slivers, {}, "0 at 0,16; 3 at 60,16; 0 at 0,5; 2 at 60,5"},
      {"around something", text, square, With({{kQLFramePathClippingPathAttributeName, hole}}),
       "9 at 0,92; 3 at 0,81; 3 at 70,81; 3 at 0,70; 3 at 70,70; 2 at 0,59"},
      {"down the page", u"ab cd ef gh", square,
       With({{kQLFramePathClippingPathAttributeName, verticalHole},
             {kQLFrameProgressionAttributeName, PLNumber::Make(kQLFrameProgressionRightToLeft)}}),
       "3 at 92,100; 3 at 92,30; 3 at 81.1,100; 2 at 81.1,30"},
      {"columns from the left", u"ab cd ef gh", square,
       With({{kQLFramePathClippingPathAttributeName, verticalHole},
             {kQLFrameProgressionAttributeName, PLNumber::Make(kQLFrameProgressionLeftToRight)}}),
       "3 at 2,100; 3 at 2,30; 3 at 12.9,100; 2 at 12.9,30"},
      {"the limit of lines is for rectangles", u"ab\ncd", square,
       With({{kQLFrameForceNonRectPathAttributeName, kPLBooleanTrue},
             {kQLFrameMaximumNumberOfLinesAttributeName, PLNumber::Make(1)}}),
       "3 at 0,92; 2 at 0,81"},
      {"all is covered", text, square, With({{kQLFramePathClippingPathAttributeName, square}}), ""},
  };
  for (const auto& [why, string, path, attributes, lines] : kCases) {
    const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(Cells(string)));
    const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {}, path, attributes));
    EXPECT_EQ(LinesOf(frame), lines) << why;
  }
}

TEST(PathTest, CutsWordsOnlyWhereNoPlaceNearbyHoldsThem) {
  const auto square = RectPath({{7, 9}, {100, 100}});
  const auto sliver = RectPath({{37, 0}, {20, 98}}), first = RectPath({{37, 98}, {40, 30}});
  const auto columns = RectPath({{7, 9}, {30, 24}});
  columns->addRect({{67, 9}, {30, 24}});
  const struct {
    const char* why;
    std::u16string text;
    const DRPath *path, *picture;
    std::string lines;
  } kCases[] = {
      {"room at the other side", u"abcdefghi abcd ef", square, sliver, "10 at 0,92; 5 at 50,81; 2 at 0,70"},
      {"room in the next line", u"ab cdefg", square, first, "3 at 0,92; 5 at 0,81"},
      {"no room", u"ab cdefg", columns, nullptr, "3 at 0,16; 3 at 60,16; 2 at 0,5"},
      {"no room from the start", u"abcdefg", columns, nullptr, "3 at 0,16; 3 at 60,16; 1 at 0,5"},
  };
  for (const auto& [why, text, path, picture, lines] : kCases) {
    const auto attributes =
        picture ? With({{kQLFramePathClippingPathAttributeName, picture}}) : TPLRef<PLDictionary>();
    EXPECT_EQ(LinesOf(FrameOf(Cells(text), path, attributes)), lines) << why;
  }
}

TEST(PathTest, PutsNoSyllableWhereOnlyItsFirstLetterHasRoom) {
  const auto path = RectPath({{0, 0}, {40, 100}});
  path->addRect({{60, 0}, {10, 100}});
  const auto frame = FrameOf(Cells(u"\u1015\u1012\u103A \u1015\u1012\u103A \u1015\u1012\u103A"), path);
  EXPECT_EQ(frame->object.Lines()->count(), 2);
  std::vector<DRPoint> origins(size_t(frame->object.Lines()->count()));
  QLFrameGetLineOrigins(frame, {}, origins.data());
  for (const DRPoint origin : origins) EXPECT_EQ(origin.x, 0);
}

// Ruby, syllables and large letters stay whole, however little room there is.
TEST(PathTest, ShowsTextBehindWhatFitsNowhere) {
  const auto text = Cells(u"abcde fg hijkl mn");
  for (const PLIndex start : {0, 9})
    text->setAttribute(
        {start, 5}, kQLRubyAnnotationAttributeName,
        PLAdopt(QLRubyAnnotationCreateWithAttributes(QLRubyAlignment::Auto, QLRubyOverhang::Auto,
                                                     QLRubyPosition::Before, PLSTR("a"), nullptr)));
  const auto square = RectPath({{0, 0}, {70, 100}}), tip = PLMake<DRPath>();
  for (const DRPoint point : {DRPoint{0, 100}, {70, 100}, {35, 0}})
    tip->elements().empty() ? tip->move(point) : tip->line(point);
  tip->close();
  const struct {
    const char* why;
    const DRPath* path;
    DRRect picture;
    std::string lines;
  } kCases[] = {
      {"a picture all the way",
       square,
       {{30, 0}, {10, 100}},
       "3 at 0,92; 3 at 40,92; 3 at 0,81; 3 at 40,81; 3 at 0,70; 2 at 40,70"},
      {"a picture in the lower part",
       square,
       {{30, 0}, {10, 85}},
       "6 at 0,87; 3 at 0,76; 3 at 0,65; 3 at 40,65; 2 at 0,54"},
      {"too little room for text",
       square,
       {{4, 0}, {62, 85}},
       "6 at 0,87; 0 at 0,76; 0 at 0,65; 0 at 0,54; 0 at 0,43; 0 at 0,32; 0 at 0,21; 0 at 0,10"},
      {"the tip of a triangle is the end",
       tip,
       {},
       "6 at 5.25,87; 3 at 9.1,76; 0 at 14.7,60; 0 at 20.3,44; 0 at 25.9,28; 0 at 31.5,12"},
  };
  for (const auto& [why, path, picture, lines] : kCases) {
    const auto around = With({{kQLFramePathClippingPathAttributeName, RectPath(picture)}});
    EXPECT_EQ(LinesOf(FrameOf(text, path, around)), lines) << why;
  }
}

// The first ruby waits for the third band, and the second one comes when the frame is full.
TEST(PathTest, KeepsLinesThatHadToWait) {
  const auto text = TextIn("DejaVuSansMono", u"abcde fg hijkl mn");
  PLStringRef texts[] = {PLSTR("a"), nullptr, nullptr, nullptr};
  for (const PLIndex start : {0, 9})
    text->setAttribute(
        {start, 5}, kQLRubyAnnotationAttributeName,
        PLAdopt(QLRubyAnnotationCreate(QLRubyAlignment::Center, QLRubyOverhang::Neither, 0.5, texts)));
  const auto picture = With({{kQLFramePathClippingPathAttributeName, RectPath({{24, 17}, {60, 100}})}});
  const auto frame = FrameOf(text, RectPath({{0, 0}, {60, 51}}), picture);
  EXPECT_EQ(QLFrameGetVisibleStringRange(frame).length, 9);
}

TEST(PathTest, MeasuresTabsFromWhereLinesBegin) {
  const auto text = Cells(u"\u05D0\t\u05D1");
  const auto square = RectPath({{0, 0}, {100, 100}}), picture = RectPath({{0, 0}, {25, 200}});
  EXPECT_EQ(LinesOf(FrameOf(text, square, With({{kQLFramePathClippingPathAttributeName, picture}}))),
            LinesOf(FrameOf(text, square)));
}

TEST(PathTest, MakesBandsAsHighAsTheirTallestText) {
  const auto withLargePart = [](PLRange range) {
    auto text = Cells(u"ab cd ef");
    text->setAttribute(range, kQLFontAttributeName, CellFont(20));
    return text;
  };
  const auto square = RectPath({{7, 9}, {100, 100}});
  EXPECT_EQ(LinesOf(FrameOf(withLargePart({3, 5}), square,
                            With({{kQLFrameForceNonRectPathAttributeName, kPLBooleanTrue}}))),
            "6 at 0,84; 2 at 0,62");
  // Also when the text grows within a word.
  const auto growing = withLargePart({3, 1});
  growing->setAttribute({4, 1}, kQLFontAttributeName, CellFont(30));
  EXPECT_EQ(LinesOf(FrameOf(growing, RectPath({{7, 9}, {200, 100}}),
                            With({{kQLFrameForceNonRectPathAttributeName, kPLBooleanTrue}}))),
            "8 at 0,76");
  // Or within a syllable that has room in the middle only.
  const auto accented = Cells(u"a\u0301 cd");
  accented->setAttribute({1, 1}, kQLFontAttributeName, CellFont(20));
  const auto places = RectPath({{0, 0}, {3, 100}});
  for (const DRRect place : {DRRect{{10, 0}, {50, 100}}, DRRect{{70, 0}, {3, 100}}}) places->addRect(place);
  EXPECT_EQ(LinesOf(FrameOf(accented, places)), "0 at 0,84; 5 at 10,84");
  // And when ruby comes near a picture below.
  const auto annotated = Cells(u"ab cd");
  annotated->setAttribute(
      {0, 2}, kQLRubyAnnotationAttributeName,
      PLAdopt(QLRubyAnnotationCreateWithAttributes(QLRubyAlignment::Auto, QLRubyOverhang::Auto,
                                                   QLRubyPosition::Before, PLSTR("c"), nullptr)));
  const auto picture = With({{kQLFramePathClippingPathAttributeName, RectPath({{47, 0}, {100, 97}})}});
  EXPECT_EQ(LinesOf(FrameOf(Cells(u"ab cd"), square, picture)), "5 at 0,92");
  EXPECT_EQ(LinesOf(FrameOf(annotated, square, picture)), "3 at 0,87; 2 at 0,76");

  const auto columns = RectPath({{7, 9}, {40, 100}});
  columns->addRect({{67, 9}, {30, 100}});
  EXPECT_EQ(LinesOf(FrameOf(withLargePart({0, 3}), columns)), "3 at 0,84; 3 at 60,92; 2 at 0,70");
}

// A frame may hold nothing then, but it must come to an end, and its lines must be somewhere.
TEST(PathTest, FillsFramesOfAnySizeWithAnyFont) {
  const auto flat = Cells(u"ab cd ef\ngh");
  constexpr DRAffineTransform kFlat{1, 0, 0, 0, 0, 0};
  flat->setAttribute({0, flat->length()}, kQLFontAttributeName,
                     FontOf(CellFont()->object.GetBaseFont(), 10, &kFlat));
  const auto tiny = Cells(u"ab cd ef\ngh");
  tiny->setAttribute({0, tiny->length()}, kQLFontAttributeName, CellFont(1e-9));
  const auto wide = Cells(u"ab cd ef\ngh");
  wide->setAttribute({0, wide->length()}, kQLTrackingAttributeName, PLNumber::Make(1e300));

  constexpr double kLargest = std::numeric_limits<double>::max();
  const auto covered = PLArray::Make({RectPath({{-1e16, -1e16}, {2e16, 2e16}}).get()});
  const TPLRef<PLDictionary> kWays[] = {
      With({{kQLFrameProgressionAttributeName, PLNumber::Make(kQLFrameProgressionLeftToRight)}}),
      With({{kQLFrameForceNonRectPathAttributeName, kPLBooleanTrue}}),
      With({{kQLFramePathWidthAttributeName, PLNumber::Make(INFINITY)}}),
      With({{kQLFrameClippingPathsAttributeName, covered}}),
      With({{kQLFrameHangingDescendersAttributeName, kPLBooleanTrue}}),
  };
  for (const DRSize size : {DRSize{0, 0},
                            {-30, -30},
                            {30, 1e15},
                            {1e15, 30},
                            {NAN, 30},
                            {30, NAN},
                            {INFINITY, 30},
                            {30, INFINITY},
                            {kLargest, kLargest},
                            {1e-300, 30},
                            {30, 1e-300}}) {
    for (const auto& text : {Cells(u"ab cd ef\ngh"), flat, tiny, wide}) {
      for (const PLDictionary* way : kWays) {
        const auto frame = FrameOf(text, RectPath({{7, 9}, size}), way);
        for (const DRPoint origin : frame->object.LineOrigins())
          EXPECT_TRUE(std::isfinite(origin.x) && std::isfinite(origin.y))
              << size.width << " x " << size.height;
        EXPECT_LE(QLFrameGetVisibleStringRange(frame).length, text->length());
        PLRelease(QLFrameCopyVisibleString(frame));
      }
    }
  }
  EXPECT_EQ(LinesOf(FrameOf(Cells(u"ab"), PLMake<DRPath>())), "");
}

// A page that is as long as a book holds it all, however many pictures stand beside the text.
TEST(PathTest, FillsLongPagesBesidePictures) {
  std::u16string text;
  for (int i = 0; i < 3000; ++i) text += u"a\n";
  TPLMutableArray pictures;
  for (int i = 0; i < 50; ++i) {
    const auto picture = PLMake<DRPath>();
    picture->move({60, 660.0 * i});
    for (int j = 0; j < 500; ++j) picture->line({100.0 - j % 7, 660.0 * i + j * 0.1});
    picture->close();
    pictures->append(picture.get());
  }
  const auto frame = FrameOf(Cells(text), RectPath({{0, 0}, {100, 33001}}),
                             With({{kQLFrameClippingPathsAttributeName, pictures.get()}}));
  EXPECT_EQ(frame->object.Lines()->count(), 3000);
}

TEST(PathTest, LeavesRoomForGlyphsInBorders) {
  const auto line = LineOf(Cells(u"ab"));
  const DRRect ink = QLLineGetImageBounds(line, nullptr);
  const auto lines = PLArray::Make({line.get()});
  const DRPoint origin{40, 0};
  const auto border = PLMake<DRPath>();
  border->move({0, ink.size.height / 2});
  border->line({100, ink.size.height / 2});
  const auto masked = PLAdopt(QLCreatePathMaskedByLines(border, lines, &origin, 2));
  const double middle = ink.size.height / 2;
  const double left = 40 + ink.origin.x, right = left + ink.size.width;
  const struct {
    double x;
    bool isLeft;
  } kCases[] = {{1, true},          {left - 1.2, true},   {left - 0.8, false}, {left + 1, false},
                {right - 1, false}, {right + 0.8, false}, {right + 1.2, true}, {99, true}};
  for (const auto& [x, isLeft] : kCases) EXPECT_EQ(masked->contains({x, middle}, false), isLeft) << x;
  EXPECT_EQ(QLCreatePathMaskedByLines(border, lines, nullptr, 2), nullptr);
  // Whatever they give, they are soon done.
  for (const double width : {0.0, -1.0, double(NAN), 1e300, double(INFINITY)})
    PLRelease(QLCreatePathMaskedByLines(border, lines, &origin, width));
}

TEST(PathTest, CountsTestsOfPointsAsWork) {
  const auto comb = PLAdopt(DRPathCreateMutable());
  for (int tooth = 0; tooth < 2000; ++tooth) DRPathAddRect(comb, {{tooth * 2.0, 0}, {1, 100}});
  const TClippingPathInfo nothing(nullptr, false);
  TPathProcessor processor(comb, {}, nothing);
  processor.SlicePathH(10, 20);
  EXPECT_TRUE(processor.IsExhausted());
}

}  // namespace
