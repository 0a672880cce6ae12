// Lines as they are drawn, beside the outlines of their glyphs at the positions that the line reports.
#include <gtest/gtest.h>
#include <quillet/QLParagraphStyle.h>
#include <quillet/QLTypesetter.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <set>

#include "support/CairoLeaks.h"
#include "support/Canvas.h"
#include "support/Cells.h"
#include "support/Documents.h"

namespace {

constexpr int kWidth = 240, kHeight = 80;
constexpr DRPoint kOrigin{20, 30};

// The outlines of a line's glyphs for a text matrix, each where its run says.
TPLRef<DRPath> OutlinesOf(const QLLine* line, const DRAffineTransform& matrix) {
  auto outlines = PLMake<DRPath>();
  for (PLIndex r = 0; r < QLLineGetRunCount(line); ++r) {
    QLRunRef run = QLLineGetRunAtIndex(line, r);
    const auto count = size_t(QLRunGetGlyphCount(run));
    std::vector<uint16_t> glyphs(count);
    std::vector<DRPoint> positions(count);
    std::vector<DRSize> factors(count);
    QLRunGetGlyphs(run, {}, glyphs.data());
    QLRunGetPositions(run, {}, positions.data());
    QLRunGetStretchFactors(run, {}, factors.data());
    const TFont& font = QLRunGetFont(run)->object;
    for (size_t i = 0; i < count; ++i) {
      const double scale = font.GetSize() / font.InitStrikeMetrics().unitsPerEm;
      const DRAffineTransform placed{
          scale * factors[i].width, 0, 0, scale * factors[i].height, positions[i].x, positions[i].y};
      const auto inLine = DRAffineTransformConcat(placed, QLRunGetTextMatrix(run));
      DRFontAddGlyphPath(font.GetBaseFont()->GetGraphicsFont(), glyphs[i],
                         DRAffineTransformConcat(inLine, matrix), *outlines);
    }
  }
  return outlines;
}

double DifferenceFromOutlines(const QLLine* line, const DRAffineTransform& matrix) {
  Canvas drawn(kWidth, kHeight), expected(kWidth, kHeight);
  DRContextSetShouldSubpixelQuantizeFonts(drawn.context, false);
  DRContextSetTextMatrix(drawn.context, matrix);
  QLLineDraw(line, drawn.context);
  DRContextFillPath(expected.context, OutlinesOf(line, matrix));
  return Difference(AlphaOf(drawn), AlphaOf(expected));
}

TPLRef<QLLine> VerticalLine(std::u16string_view text, const QLFont* font) {
  const auto string = PLMake<PLAttributedString>(PLString::Make(text).get(), InFont(font).get());
  const auto options = PLDictionary::Make({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}});
  return PLAdopt(
      QLTypesetterCreateLine(PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(string, options)), {}));
}

TEST(LineDrawing, PutsGlyphsWhereTheLineSaysTheyAre) {
  const auto font = DejaVuSans(20);
  const DRAffineTransform slant{1, 0, 0.3, 1, 0, 0}, wide{1.5, 0, 0, 1, 0, 0};
  const auto slanted = FontOf(font->object.GetBaseFont(), 20, &slant);
  const auto widened = FontOf(font->object.GetBaseFont(), 20, &wide);
  const auto ideographs = FontOf(
      FixtureFace("Upright.otf", {{Tag("cmap"), CharacterMapTable({{U'A', 2}, {U'b', 3}, {U'漢', 2}})}}), 20);

  const auto hanging = HangingStyle();
  const auto with = [&](const PLString* key, PLTypeRef value) {
    return PLDictionary::Make({{kQLFontAttributeName, font.get()}, {key, value}});
  };

  const auto stretched = LineOf(u"Voila", InFont(font));
  TRun& run = stretched->object.RunAt(0);
  run.InitStretchFactors();
  run.rareData->stretchFactors[1] = run.rareData->stretchFactors[2] = {1.5, 1};
  stretched->object.SyncWithRuns();

  const auto apart = LineOf(u"abcd", InFont(font));
  apart->object.RunAt(0).storageRange.SetOrigin(0, {3, 5});
  apart->object.RunAt(0).storageRange.SetOrigin(2, {-4, 7});

  const struct {
    const char* what;
    TPLRef<QLLine> line;
  } cases[] = {
      {"words in two directions", LineOf(u"Line שלום and", InFont(font))},
      {"raised text", LineOf(u"raised", with(kQLBaselineOffsetAttributeName, PLNumber::Make(7.0)))},
      {"a quote in the margin", LineOf(u"\u201CHang\u201D", with(kQLParagraphStyleAttributeName, hanging))},
      {"tracked text", LineOf(u"loose", with(kQLTrackingAttributeName, PLNumber::Make(4.0)))},
      {"a slanted font", LineOf(u"slanted", InFont(slanted))},
      {"a wide font", LineOf(u"wide", InFont(widened))},
      {"a line that runs down", VerticalLine(u"漢Ab漢", ideographs)},
      {"stretched glyphs", stretched},
      {"glyphs apart from the pen", apart},
  };
  const DRAffineTransform upright{1, 0, 0, 1, kOrigin.x, kOrigin.y};
  const DRAffineTransform flipped{1, 0, 0, -1, kOrigin.x, kOrigin.y};
  const DRAffineTransform turned{0.8, 0.3, -0.3, 0.8, kOrigin.x, kOrigin.y};
  for (const auto& [what, line] : cases) {
    EXPECT_LT(DifferenceFromOutlines(line, upright), 0.02) << what;
    EXPECT_LT(DifferenceFromOutlines(line, flipped), 0.02) << what << ", upside down";
  }
  EXPECT_LT(DifferenceFromOutlines(cases[4].line, turned), 0.02) << "slanted and turned";
}

// Ligatures and glyphs in another order than the text make no difference, and what helps readers is not seen.
TEST(LineDrawing, KeepsTheTextInDocuments) {
  const KnownCairoLeak leak;  // of subsets of CFF fonts
  const struct {
    const char* font;
    const char* text;
    double tracking = 0;
  } cases[] = {
      {"NotoSans-Regular", "An office on the first floor"},
      {"NotoSans-Regular", "достојанству", 8},
      {"NotoSerifTamil-Regular", "சுதந்திரம்", 3},
      {"NotoSansCJKjp-Regular", "同胞の精神をもって", 4},
      {"NotoSansHebrew-Regular", "עליכם", 8},
      {"NotoSerifTamil-Regular", "பற்றிய உறுப்புரை சுதந்திரமாகவே"},
      {"NotoSerifTibetan-Regular", "གསལ་བསྒྲགས་འགྲོ་བ་མིའི་ཐོབ་ཐང"},
      {"NotoSerifMalayalam-Regular", "വകുപ്പ്‌ 1"},
      {"DejaVuSans", "gẹ́gẹ́ x̄y"},
      {"NotoNaskhArabic-Regular", "السلام عليكم"},
      {"NotoNaskhArabic-Regular", "السَّلَامُ عَلَيْكُمْ"},
      {"NotoSansArabic-Regular", "قُلْ هُوَ اللّٰهُ أَحَدٌ"},
      {"NotoSansHebrew-Regular", "שָׁלוֹם עֲלֵיכֶם"},
      {"NotoSansDevanagari-Regular", "हिन्दी में विश्व की स्थिति"},
      {"NotoSans-Regular", "mixed: नमस्ते office"},
      {"NotoSansThai-Regular", "ที่นี่ ซื้อ น้ำ"},
      {"DejaVuSansMono", "السلام عليكم"},
  };
  for (const auto& [name, text, tracking] : cases) {
    const auto font = PLAdopt(QLFontCreateWithName(String(name), 20, nullptr));
    const auto line = LineOf(String(text)->view(),
                             PLDictionary::Make({{kQLFontAttributeName, font},
                                                 {kQLTrackingAttributeName, PLNumber::Make(tracking)}}));
    const Canvas picture(400, 60);
    auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 400, 60));
    for (DRContextRef context : {picture.context.get(), document.get()}) {
      DRContextSetTextPosition(context, 20, 20);
      QLLineDraw(line, context);
    }
    document = nullptr;
    EXPECT_EQ(TextOfDocument(PathOfDocument()), text);
    EXPECT_LT(Difference(InkOfDocument(PathOfDocument()), AlphaOf(picture)), 0.25) << text;
  }
}

TEST(LineDrawing, KeepsClustersThatColoursCutInDocuments) {
  const auto red = PLMake<DRColor>(1, 0, 0, 1);
  const struct {
    const char* font;
    const char* text;
    PLRange red;
  } cases[] = {
      {"NotoSansDevanagari-Regular", "यह निषिद्ध है", {3, 1}}, {"NotoSansDevanagari-Regular", "र्कि", {0, 1}},
      {"NotoSansBengali-Regular", "একটি দেশ", {6, 1}},       {"NotoSansKhmer-Regular", "ខ្មែរ", {0, 1}},
      {"NotoNaskhArabic-Regular", "مُحَمَّد", {1, 1}},           {"NotoSansHebrew-Regular", "שָׁלוֹם", {1, 1}},
      {"NotoSans-Regular", "cafe\u0323\u0301s", {5, 1}},     {"NotoSansDevanagari-Regular", "तुर्की", {0, 1}},
  };
  for (const auto& [name, text, range] : cases) {
    const auto font = PLAdopt(QLFontCreateWithName(String(name), 20, nullptr));
    const auto string = PLMake<PLMutableAttributedString>(String(text).get(), InFont(font).get());
    string->setAttribute(range, kQLForegroundColorAttributeName, red);
    const Canvas picture(400, 60);
    auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 400, 60));
    for (DRContextRef context : {picture.context.get(), document.get()}) {
      DRContextSetTextPosition(context, 20, 20);
      QLLineDraw(LineOf(string), context);
    }
    document = nullptr;
    EXPECT_EQ(TextOfDocument(PathOfDocument()), text);
  }
}

TEST(LineDrawing, LeavesTruncatedTextOutOfDocuments) {
  using enum QLLineTruncationType;
  const struct {
    const char* font;
    const char* text;
    QLLineTruncationType type;
    const char* shown;
    bool hasToken = true;
  } cases[] = {
      {"NotoSans-Regular", "Invoice for the second quarter", End, "Invoice for t…"},
      {"NotoSans-Regular", "Invoice for the second quarter", End, "Invoice for the", false},
      {"NotoSans-Regular", "Invoice for the second quarter", Middle, "Invoic…uarter"},
      {"NotoSansHebrew-Regular", "חשבונית 12345 עבור רבעון שני", Middle, "חשבוני…עון שני"},
  };
  const auto textIn = [](const QLLine* line) {
    auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 200, 40));
    DRContextSetTextPosition(document, 20, 20);
    QLLineDraw(line, document);
    document = nullptr;
    return TextOfDocument(PathOfDocument());
  };
  for (const auto& [name, text, type, shown, hasToken] : cases) {
    const auto font = PLAdopt(QLFontCreateWithName(String(name), 20, nullptr));
    const auto line = LineOf(String(text)->view(), InFont(font));
    const auto truncated = PLAdopt(hasToken ? QLLineCreateTruncatedLineWithTokenHandler(line, 140, type, {})
                                            : QLLineCreateTruncatedLine(line, 140, type, nullptr));
    EXPECT_EQ(textIn(truncated), shown);
  }

  const auto font = PLAdopt(QLFontCreateWithName(String("NotoSans-Regular"), 20, nullptr));
  const auto once = PLAdopt(QLLineCreateTruncatedLine(LineOf(u"Invoice for the second quarter", InFont(font)),
                                                      140, Middle, nullptr));
  const double beginning = once->object.RunAt(0).Width();
  EXPECT_EQ(textIn(PLAdopt(QLLineCreateTruncatedLine(once, beginning + 0.5, End, nullptr))), "Invoice");
}

TEST(LineDrawing, TellsDocumentsTheCharacterOfEachGlyph) {
  const struct {
    const char* font;
    std::u16string text;
    double tracking = 0;
  } cases[] = {{"DejaVuSans", u"😀 yes"},
               {"DejaVuSans", u"𞤫𞤺𞤲"},
               {"NotoSerifTamil-Regular", u"சுதந்திரம்", 1.5},
               {"NotoSansThai-Regular", u"ที่นี่ ซื้อ"}};
  for (const auto& [name, text, tracking] : cases) {
    const auto font = PLAdopt(QLFontCreateWithName(String(name), 10, nullptr));
    const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 20));
    const auto line =
        LineOf(text, PLDictionary::Make({{kQLFontAttributeName, font},
                                         {kQLTrackingAttributeName, PLNumber::Make(tracking)}}));
    for (const double y : {-50, 5}) {  // first where nobody sees it
      DRContextSetTextPosition(document, 0, y);
      QLLineDraw(line, document);
    }
    ASSERT_TRUE(DRPDFContextClose(document));
    EXPECT_FALSE(HasGlyphsWithoutCharacters(PathOfDocument())) << PLEncodeUTF8(text);
  }
}

TEST(LineDrawing, KeepsInvisibleCharactersOutOfWordsInDocuments) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSerifDevanagari-Regular"), 20, nullptr));
  const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 20));
  QLLineDraw(LineOf(u"देन", InFont(font)), document);
  ASSERT_TRUE(DRPDFContextClose(document));
  EXPECT_FALSE(HasGlyphsFor("200b", PathOfDocument()));

  const auto hyphenated = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 200, 20));
  QLLineDraw(LineOf(u"dif\u00ADfi\u00ADcult zero\u200Bwidth",
                    InFont(PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 10, nullptr)))),
             hyphenated);
  ASSERT_TRUE(DRPDFContextClose(hyphenated));
  EXPECT_EQ(TextOfDocument(PathOfDocument()), "difficult zerowidth");
}

TEST(LineDrawing, WritesSpacesBetweenRunsIntoDocumentsOnce) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 10, nullptr));
  for (const double place : {0.0, 0.5}) {
    const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 20));
    DRContextSetTextPosition(document, place, place);
    QLLineDraw(LineOf(u"ที่นี่ ซื้อ", InFont(font)), document);  // in a fallback font, but for the space
    ASSERT_TRUE(DRPDFContextClose(document));
    EXPECT_TRUE(HasGlyphsFor("0020", PathOfDocument())) << "not all viewers see one in a gap";
    EXPECT_EQ(CountOfFontsInDocument(PathOfDocument()), 2) << "no space in the first font besides";
  }
}

TEST(LineDrawing, FillsDocumentsWithNoPatternsFarWiderThanThePage) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansThai-Regular"), 10, nullptr));
  const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 20));
  QLLineDraw(LineOf(u"ที่นี่", InFont(font)), document);
  ASSERT_TRUE(DRPDFContextClose(document));
  // Some viewers show those as black bars.
  EXPECT_THAT(NumbersInDocument("XStep", PathOfDocument()), testing::ElementsAre(testing::Lt(200)));
}

// --- In cells of 10 points, whose letters are boxes from 0.2 to 5.8 and up to 7.

constexpr uint32_t kBlack = 0xFF000000;

TPLRef<DRColor> Color(double red, double green, double blue, double alpha = 1) {
  return PLMake<DRColor>(red, green, blue, alpha);
}

struct DrawnCells {
  explicit DrawnCells(const PLAttributedString* text) {
    DRContextSetTextPosition(canvas.context, 10, 10);
    QLLineDraw(LineOf(text), canvas.context);
  }
  // In the middle of a cell, at a height above the baseline.
  uint32_t operator()(int cell, int height = 3) const { return canvas(13 + 10 * cell, 10 + height); }

  Canvas canvas{100, 40};
};

TEST(LineDrawing, UsesTheColoursOfTheText) {
  const auto text = Cells(u"abc");
  const auto red = Color(1, 0, 0);
  text->setAttribute({0, 1}, kQLForegroundColorAttributeName, red);
  text->setAttribute({2, 1}, kQLForegroundColorFromContextAttributeName, PLNumber::Make(int64_t(1)));
  Canvas canvas(100, 40);
  canvas.color(kBlue);
  DRContextSetTextPosition(canvas.context, 10, 10);
  QLLineDrawAttributedString(text, canvas.context);
  EXPECT_EQ(canvas(13, 13), kRed);
  EXPECT_EQ(canvas(23, 13), kBlack);
  EXPECT_EQ(canvas(33, 13), kBlue) << "as the program set it, not as the run before";
  EXPECT_EQ(DRContextGetTextPosition(canvas.context), (DRPoint{40, 10}));
}

TEST(LineDrawing, StrokesInPercentOfTheSize) {
  const auto red = Color(1, 0, 0);
  const struct {
    TPLRef<const PLObject> width;
    uint32_t inside, edge;
  } cases[] = {{PLNumber::Make(20.0), kNothing, kRed},
               {PLNumber::Make(-20.0), kBlack, kRed},
               {PLNumber::Make(0.0), kBlack, kBlack},
               {PLShare(PLSTR("wide")), kBlack, kBlack}};
  for (const auto& [width, inside, edge] : cases) {
    const DrawnCells drawn(
        Cells(u"a", {{kQLStrokeWidthAttributeName, width}, {kQLStrokeColorAttributeName, red}}));
    EXPECT_EQ(drawn(0, 3), inside);
    EXPECT_EQ(drawn(0, 6), edge);  // 2 points wide around a height of 7
  }
  const auto boundsOf = [](double percent) {
    return QLLineGetImageBounds(
        LineOf(Cells(u"ab", {{kQLStrokeWidthAttributeName, PLNumber::Make(percent)}})), nullptr);
  };
  EXPECT_EQ(boundsOf(-20), DRRectInset(boundsOf(0), -1, -1)) << "half of it lies outside";
}

TEST(LineDrawing, ThrowsTheShadowsOfTheText) {
  const auto shadow = PLAdopt(KXShadowCreate({0, -12}, 0, Color(0, 0, 1)));
  const DrawnCells drawn(Cells(u"a", {{kKXShadowAttributeName, shadow}}));
  EXPECT_EQ(drawn(0, 3), kBlack);
  EXPECT_EQ(drawn(0, -7), kBlue);
}

// Translucent ones show whether something is painted twice.
TEST(LineDrawing, PaintsBackgroundsOnce) {
  constexpr uint32_t kHalf = 0x80008000;
  const auto green = Color(0, 1, 0, 0.5), red = Color(1, 0, 0);
  const auto number = [](double value) { return PLNumber::Make(value); };
  const auto all = Cells(u"ab c  ", {{kQLBackgroundColorAttributeName, green}});
  all->setAttribute({1, 1}, kQLBaselineOffsetAttributeName, number(3));
  const int above = 7;  // the letters
  const DrawnCells common(all);
  for (int cell = 0; cell < 6; ++cell) EXPECT_EQ(common(cell, cell == 1 ? -1 : above), kHalf) << cell;

  const auto trimmed = Cells(u"ab  ", {{kQLBackgroundColorAttributeName, green},
                                       {kQLTrimWhitespaceBackgroundAttributeName, kPLBooleanTrue}});
  EXPECT_EQ(DrawnCells(trimmed)(1, above), kHalf);
  EXPECT_EQ(DrawnCells(trimmed)(2, above), kNothing);

  const auto some = Cells(u"abc");
  some->setAttribute({1, 1}, kQLBackgroundColorAttributeName, green);
  some->setAttribute({2, 1}, kQLBackgroundColorAttributeName, red);
  const DrawnCells apart(some);
  EXPECT_EQ(apart(0, above), kNothing);
  EXPECT_EQ(apart(1, above), kHalf);
  EXPECT_EQ(apart(2, above), kRed);
}

// A letter may reach over its neighbour's.
TEST(LineDrawing, PaintsBackgroundsBehindAllGlyphs) {
  const auto text = Cells(u"ab");
  text->setAttribute({0, 1}, kQLKernAttributeName, PLNumber::Make(-7.0));
  text->setAttribute({1, 1}, kQLBackgroundColorAttributeName, Color(0, 1, 0));
  text->setAttribute({1, 1}, kQLForegroundColorAttributeName, Color(0, 0, 0, 0));
  const DrawnCells drawn(text);
  EXPECT_EQ(drawn.canvas(14, 13), kBlack);
  EXPECT_EQ(drawn.canvas(14, 17), kGreen);
}

// On a page whose y axis points down.
TEST(LineDrawing, PaintsBackgroundsBehindFlippedText) {
  const auto some = Cells(u"ab"), all = Cells(u"ab", {{kQLBackgroundColorAttributeName, Color(0, 1, 0)}});
  some->setAttribute({0, 1}, kQLBackgroundColorAttributeName, Color(0, 1, 0));
  for (const auto& text : {some, all}) {
    Canvas canvas(100, 40);
    DRContextSetTextMatrix(canvas.context, {1, 0, 0, -1, 10, 20});
    QLLineDraw(LineOf(text), canvas.context);
    EXPECT_EQ(canvas(13, 15), kBlack);
    EXPECT_EQ(canvas(17, 12), kGreen);
    EXPECT_EQ(canvas(17, 25), kNothing);
  }
}

// From one whole pixel to another, so that neighbours meet.
TEST(LineDrawing, FitsBackgroundsToPixels) {
  const auto text = Cells(u"ab");
  text->setAttribute({0, 1}, kQLBackgroundColorAttributeName, Color(1, 0, 0));
  Canvas canvas(100, 40);
  DRContextSetTextPosition(canvas.context, 10.4, 10);
  QLLineDrawAttributedString(text, canvas.context);
  EXPECT_EQ(canvas(9, 17), kNothing);
  EXPECT_EQ(canvas(10, 17), kRed);
  EXPECT_EQ(canvas(19, 17), kRed);
  EXPECT_EQ(canvas(20, 17), kNothing);

  Canvas column(40, 100);
  DRContextConcatCTM(column.context, {0, 1, -1, 0, 20, 10.4});
  QLLineDrawAttributedString(text, column.context);
  EXPECT_EQ(column(12, 9), kNothing);
  EXPECT_EQ(column(12, 10), kRed);
  EXPECT_EQ(column(12, 19), kRed);
  EXPECT_EQ(column(12, 20), kNothing);

  Canvas turned(100, 40);
  DRContextConcatCTM(turned.context, {0.8, 0.6, -0.6, 0.8, 40, 5});
  QLLineDrawAttributedString(text, turned.context);
  EXPECT_EQ(turned(45, 7), kRed) << "below the first letter";
  EXPECT_EQ(turned(51, 11), kNothing) << "below the second";
}

// A background goes on where another font or colour of text begins.
TEST(LineDrawing, HasNoSeamsInTurnedBackgrounds) {
  const auto text = Cells(u"abcd", {{kQLForegroundColorAttributeName, Color(0, 0, 0, 0)}});
  text->setAttribute({1, 3}, kQLBackgroundColorAttributeName, Color(0, 1, 0));
  text->setAttribute({2, 1}, kQLForegroundColorAttributeName, Color(1, 0, 0, 0));
  Canvas canvas(60, 60);
  DRContextConcatCTM(canvas.context, {0.8, 0.6, -0.6, 0.8, 10, 5});
  QLLineDrawAttributedString(text, canvas.context);
  for (double x = 13; x < 37; ++x)
    EXPECT_EQ(canvas(int(10 + 0.8 * x - 0.6 * 3), int(5 + 0.6 * x + 0.8 * 3)), kGreen) << x;
}

// One such number could end all drawing in a context.
TEST(LineDrawing, GoesOnAfterNumbersThatAreNone) {
  const double nan = std::nan(""), infinity = std::numeric_limits<double>::infinity();
  const auto colored = FontOf(FixtureFace("Colored.ttf"), 10);
  const auto text = Cells(u"ab APS", {{kQLBackgroundColorAttributeName, Color(0, 1, 0)},
                                      {kQLUnderlineStyleAttributeName, PLNumber::Make(1.0)}});
  text->setAttribute({1, 1}, kQLStrokeWidthAttributeName, PLNumber::Make(infinity));
  text->setAttribute({2, 1}, kQLBaselineOffsetAttributeName, PLNumber::Make(nan));
  text->setAttribute({3, 3}, kQLFontAttributeName, colored);
  Canvas canvas(100, 40);
  auto page = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 40));
  for (DRContextRef context : {canvas.context.get(), page.get()}) {
    for (const double number : {nan, infinity, 0.0, 1e300, 1e-300, -1e9}) {
      for (const DRAffineTransform& matrix : {DRAffineTransform{number, 0, 0, 1, 10, 10},
                                              {1, 0, 0, number, 10, 10},
                                              {1, number, number, 1, 10, 10},
                                              {1, 0, 0, 1, number, number}}) {
        DRContextSetTextMatrix(context, matrix);
        QLLineDrawAttributedString(text, context);
        DRContextSaveGState(context);
        DRContextConcatCTM(context, matrix);
        DRContextSetTextMatrix(context, {});
        QLLineDrawAttributedString(text, context);
        DRContextRestoreGState(context);
      }
    }
    DRContextClearRect(context, {{0, 0}, {100, 40}});
    DRContextSetTextMatrix(context, {1, 0, 0, 1, 10, 10});
    QLLineDrawAttributedString(Cells(u"ab"), context);
  }
  EXPECT_EQ(canvas.row(13), std::string(10, '.') + "#####+....#####+...." + std::string(70, '.'));
  page = nullptr;
  EXPECT_TRUE(TextOfDocument(PathOfDocument()).ends_with("ab"));
}

TEST(LineDrawing, DrawsWithOtherAttributes) {
  const auto line = LineOf(Cells(u"abcd"));
  const auto red = Color(1, 0, 0), green = Color(0, 1, 0);
  const auto changes =
      PLDictionary::Make({{kQLForegroundColorAttributeName, red}, {kQLBackgroundColorAttributeName, green}});
  Canvas canvas(100, 40);
  DRContextSetTextPosition(canvas.context, 10, 10);
  QLLineDrawWithAttributeOverrides(line, canvas.context, [&](PLIndex index, PLRange* range) {
    *range = index < 2 ? PLRange{0, 2} : PLRange{2, std::numeric_limits<PLIndex>::max()};
    return index < 2 ? changes.get() : nullptr;
  });
  EXPECT_EQ(canvas(23, 13), kRed);
  EXPECT_EQ(canvas(23, 17), kGreen);
  EXPECT_EQ(canvas(33, 13), kBlack);
  EXPECT_EQ(canvas(33, 17), kNothing);
  EXPECT_EQ(DRContextGetTextPosition(canvas.context), (DRPoint{10, 10}));
}

// Selected text has its own colour up to the caret, also within a ligature.
TEST(LineDrawing, DividesLigaturesBetweenColours) {
  constexpr PLIndex kSelected = 2;
  const auto red = PLDictionary::Make({{kQLForegroundColorAttributeName, Color(1, 0, 0)}});
  for (const auto& [text, isRightToLeft] : {std::pair(u"office", false), {u"سلام", true}}) {
    const auto line = LineOf(text, InFont(DejaVuSans(40)));
    const Canvas canvas(140, 60);
    DRContextSetTextPosition(canvas.context, 5, 20);
    QLLineDrawWithAttributeOverrides(line, canvas.context, [&](PLIndex index, PLRange* range) {
      *range = index < kSelected ? PLRange{0, kSelected} : PLRange{kSelected, 100};
      return index < kSelected ? red.get() : nullptr;
    });
    const double caret = 5 + QLLineGetOffsetForStringIndex(line, kSelected, nullptr);
    std::set<std::pair<bool, bool>> seen;
    for (const int y : {25, 30, 35, 40}) {
      for (int x = 0; x < 140; ++x) {
        const uint32_t pixel = canvas(x, y);
        if (pixel == kRed || pixel == kBlack) seen.emplace(x < std::floor(caret), pixel == kRed);
      }
    }
    EXPECT_EQ(seen, (std::set<std::pair<bool, bool>>{{true, !isRightToLeft}, {false, isRightToLeft}}));
  }
}

TEST(LineDrawing, DividesLigaturesInDocumentsWhoseTextHasThemOnce) {
  constexpr PLIndex kSelected = 2;
  const auto white = PLDictionary::Make({{kQLForegroundColorAttributeName, Color(1, 1, 1)}});
  const auto line = LineOf(u"office", InFont(DejaVuSans(40)));
  const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 140, 60));
  DRContextSetTextPosition(document, 0, 20);
  QLLineDrawWithAttributeOverrides(line, document, [&](PLIndex index, PLRange* range) {
    *range = {index, 1};
    return index < kSelected ? white.get() : nullptr;
  });
  ASSERT_TRUE(DRPDFContextClose(document));
  EXPECT_EQ(TextOfDocument(PathOfDocument()), "office");
  const std::vector<uint8_t> ink = InkOfDocument(PathOfDocument());
  size_t first = 140;
  for (size_t i = 0; i < ink.size(); ++i)
    if (ink[i] > 0) first = std::min(first, i % 140);
  EXPECT_NEAR(double(first), QLLineGetOffsetForStringIndex(line, kSelected, nullptr), 2);
}

TEST(LineDrawing, LetsProgramsDrawTheGlyphs) {
  const auto font = FontOf(FixtureFace("Colored.ttf"), 10);
  std::vector<uint16_t> glyphs;
  std::vector<DRPoint> positions;
  const auto effects =
      PLAdopt(KXTextEffectsCreate([&](const uint16_t* g, const DRPoint* p, PLIndex count, DRContextRef) {
        glyphs.assign(g, g + count);
        positions.assign(p, p + count);
      }));
  const auto changes = PLDictionary::Make({{kKXTextEffectsContextAttributeName, effects}});
  Canvas canvas(100, 40);
  QLLineDrawWithAttributeOverrides(LineOf(u"PSA", InFont(font)), canvas.context,
                                   [&](PLIndex, PLRange* range) {
                                     *range = {0, 3};
                                     return changes.get();
                                   });
  EXPECT_EQ(glyphs, (std::vector<uint16_t>{5, 2})) << "all but the picture";
  EXPECT_EQ(positions, (std::vector<DRPoint>{{0, 0}, {20, 0}}));
  EXPECT_EQ(canvas.row(2), std::string(11, '.') + std::string(8, '#') + std::string(81, '.'));
}

// Runs out of sight are passed over, but not those that reach in.
TEST(LineDrawing, LooksTheSameThroughAWindow) {
  std::u16string text;
  for (int i = 0; i < 30; ++i) text += u"fj שָׁלוֹם ";
  const auto string = PLMake<PLMutableAttributedString>(PLString::Make(text).get(), InFont(DejaVuSans(20)));
  for (PLIndex i = 0; i < string->length(); i += 3)
    string->setAttribute({i, 1}, kQLForegroundColorAttributeName, Color(1, 0, 0));
  const auto line = LineOf(string);
  constexpr int kLine = 2400, kWindow = 50;
  const auto draw = [&](int left, int width) {
    Canvas canvas(width, 30);
    DRContextSetTextPosition(canvas.context, -left, 8);
    QLLineDraw(line, canvas.context);
    return AlphaOf(canvas);
  };
  const std::vector<uint8_t> whole = draw(0, kLine);
  for (int left = 0; left + kWindow <= kLine; left += 97) {
    const std::vector<uint8_t> part = draw(left, kWindow);
    for (int y = 0; y < 30; ++y)
      ASSERT_TRUE(std::equal(&part[size_t(y * kWindow)], &part[size_t(y * kWindow)] + kWindow,
                             &whole[size_t(y * kLine + left)]))
          << left;
  }
}

// Kerning may move the pen back.
TEST(LineDrawing, ShowsRunsThatGoBackIntoSight) {
  constexpr PLIndex kRuns = 8, kLetters = 30;
  const auto text = Cells(std::u16string(kRuns * kLetters, u'a'));
  for (PLIndex run = 0; run < kRuns; run += 2)
    text->setAttribute({run * kLetters, kLetters}, kQLForegroundColorAttributeName, Color(1, 0, 0));
  const auto line = LineOf(text);
  for (PLIndex i = 0; i < kRuns; ++i)
    for (PLIndex glyph = 0; glyph < kLetters; ++glyph)
      line->object.RunAt(i).storageRange.SetAdvance(glyph, {-5, 0});
  line->object.SyncWithRuns();
  Canvas canvas(50, 20);
  DRContextSetTextPosition(canvas.context, 150, 5);
  QLLineDraw(line, canvas.context);
  EXPECT_EQ(canvas(20, 8), kRed);
}

TEST(RunDrawing, DrawsPartsOfRunsInTheirPlaces) {
  const auto line = LineOf(Cells(u"abcd", {{kQLBackgroundColorAttributeName, Color(0, 1, 0)}}));
  QLRunRef run = QLLineGetRunAtIndex(line, 0);
  Canvas canvas(100, 40);
  DRContextSetTextPosition(canvas.context, 10, 10);
  QLRunDraw(run, canvas.context, {1, 2});
  EXPECT_EQ(canvas.row(13), std::string(20, '.') + std::string(20, '#') + std::string(60, '.'));
  EXPECT_EQ(canvas(23, 13), kBlack);

  QLRunDrawWithAttributeOverrides(run, canvas.context, {1, 1},
                                  PLDictionary::Make({{kQLForegroundColorAttributeName, Color(1, 0, 0)}}));
  EXPECT_EQ(canvas(23, 13), kRed);
  EXPECT_EQ(canvas(33, 13), kBlack);

  const DRRect bounds = QLRunGetBackgroundBounds(run, {1, 2});
  EXPECT_EQ(bounds.origin.x, 10);
  EXPECT_EQ(bounds.size.width, 20);
  for (const PLRange wrong : {PLRange{-1, 1}, {3, 2}, {5, 0}})
    EXPECT_TRUE(DRRectIsNull(QLRunGetBackgroundBounds(run, wrong)));
  QLRunDraw(run, canvas.context, {3, 2});
  EXPECT_EQ(canvas(43, 13), kNothing);
}

// Where stretched glyphs meet plain ones, a translucent colour does not show twice.
TEST(RunDrawing, FillsStretchedGlyphsAsOneShape) {
  for (const double ofText : {0.5, 1.0}) {
    const auto line = LineOf(Cells(u"ab", {{kQLForegroundColorAttributeName, Color(0, 0, 1, ofText)}}));
    TRun& run = line->object.RunAt(0);
    run.InitStretchFactors();
    run.rareData->stretchFactors[0] = {2.5, 1};
    line->object.SyncWithRuns();
    Canvas canvas(100, 40);
    DRContextSetAlpha(canvas.context, 0.5 / ofText);
    DRContextSetTextPosition(canvas.context, 10, 10);
    QLLineDraw(line, canvas.context);
    for (const int x : {13, 18, 22, 24}) EXPECT_EQ(canvas(x, 13), 0x80000080) << x;
  }
}

}  // namespace
