// Underlines and strikethroughs: which text they go with, where they lie, and how they are drawn.
#include <gmock/gmock.h>
#include <quillet/QLFontImages.h>
#include <quillet/QLLineDecoration.h>
#include <quillet/QLTextEncapsulation.h>

#include <cmath>

#include "support/Canvas.h"
#include "support/Cells.h"

namespace {

struct Decoration {
  QLLineDecorationSegment segment;
  TPLRef<const PLObject> color;
  std::vector<double> dashes;
  std::vector<QLLineDecorationFragment> pieces;
};

std::vector<Decoration> DecorationsOf(const QLLine* line, double scale = 1, double baseline = 0,
                                      const QLAttributeOverrides& overrides = {}) {
  std::vector<Decoration> found;
  const auto visit = [&](QLLineDecorationRecordType type, QLLineDecorationRecordRef record) {
    EXPECT_EQ(QLLineDecorationGetType(record), type);
    if (const auto* const segment = QLLineDecorationGetSegment(record)) {
      EXPECT_FALSE(QLLineDecorationGetFragment(record));
      found.push_back({*segment, {}, {segment->dashes, segment->dashes + segment->dashCount}, {}});
      found.back().color.Retain(PLObjectOf(QLLineDecorationGetSegmentColor(record)));
    } else {
      found.back().pieces.push_back(*QLLineDecorationGetFragment(record));
    }
  };
  QLLineDecorationApplyWithBlock(line, overrides, visit, {0, baseline}, {}, scale);
  return found;
}

TPLRef<PLDictionary> Underlined(int32_t style, const QLFont* font, const DRColor* color = nullptr) {
  TPLMutableDictionary attributes;
  attributes->set(kQLFontAttributeName, font);
  attributes->set(kQLUnderlineStyleAttributeName, PLNumber::Make(style).get());
  if (color) attributes->set(kQLUnderlineColorAttributeName, color);
  return PLDictionaryImmutableCopy(attributes);
}

TPLRef<PLDictionary> Struck(const QLFont* font) {
  return PLDictionary::Make(
      {{kQLFontAttributeName, font}, {kQLStrikethroughStyleAttributeName, PLNumber::Make(1).get()}});
}

// "3-7" for each decoration, in cells.
std::string PlacesOf(const std::vector<Decoration>& decorations) {
  std::string places;
  for (const Decoration& decoration : decorations) {
    const double start = decoration.segment.x / 10, end = start + decoration.segment.width / 10;
    places += (places.empty() ? "" : " ") + std::to_string(int(start)) + "-" + std::to_string(int(end));
  }
  return places;
}

TEST(DecorationTest, GoesWithTheTextThatHasIt) {
  const auto font = CellFont(), large = CellFont(20);
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1)), same = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1)),
             blue = PLAdopt(DRColorCreateSRGB(0, 0, 1, 1));
  using Part = std::pair<PLRange, TPLRef<PLDictionary>>;
  const struct {
    std::u16string_view text;
    std::vector<Part> parts;
    const char* places;
    const char* why;
  } kCases[] = {
      {u"abcdefgh", {{{2, 3}, Underlined(1, font)}}, "2-5", ""},
      {u"abcdefgh", {{{0, 3}, Underlined(1, font)}, {{3, 2}, Underlined(1, large)}}, "0-7", "fonts share it"},
      {u"abcdefgh", {{{0, 3}, Underlined(1, font, red)}, {{3, 2}, Underlined(1, font, same)}}, "0-5", ""},
      {u"abcdefgh",
       {{{0, 3}, Underlined(1, font, red)}, {{3, 2}, Underlined(1, font, blue)}},
       "0-3 3-5",
       "colours don't"},
      {u"abcdefgh", {{{0, 3}, Underlined(1, font)}, {{3, 2}, Underlined(2, font)}}, "0-3 3-5", "nor weights"},
      {u"  ab cd   ", {{{0, 10}, Underlined(1, font)}}, "2-7", "not with space at the ends of the line"},
      {u"  ab cd   ", {{{0, 1}, Underlined(1, font)}, {{1, 9}, Underlined(1, large)}}, "3-13", ""},
      {u"    ", {{{0, 4}, Underlined(1, font)}}, "", ""},
      {u"ab   ", {{{0, 4}, Underlined(1, font)}}, "0-2", "when more space follows"},
      {u"abcdefgh", {{{0, 8}, Underlined(0x100, font)}}, "", "a pattern needs a weight"},
      {u"abcdefgh", {{{0, 8}, Underlined(0x108, font)}}, "", "and so do two lines"},
      {u"אבגדה", {{{0, 2}, Underlined(1, font)}}, "3-5", "from the left"},
  };
  for (const auto& [text, parts, places, why] : kCases) {
    auto attributed = Cells(text);
    for (const auto& [range, attributes] : parts) attributed->setAttributes(range, attributes);
    EXPECT_EQ(PlacesOf(DecorationsOf(LineOf(attributed))), places) << PLEncodeUTF8(text) << ": " << why;
  }
}

TEST(DecorationTest, StrikesFontsThroughAtTheirOwnHeights) {
  auto text = Cells(u"abcd");
  text->setAttributes({0, 2}, Struck(CellFont(10)));
  text->setAttributes({2, 2}, Struck(CellFont(30)));
  const auto decorations = DecorationsOf(LineOf(text));
  EXPECT_EQ(PlacesOf(decorations), "0-2 2-8");
  EXPECT_EQ(decorations[0].segment.type, QLLineDecorationType::Strikethrough);
  EXPECT_LT(decorations[0].segment.y, decorations[1].segment.y);
}

TEST(DecorationTest, UnderlinesAllFontsAsThickAsTheLargest) {
  auto text = Cells(u"abcd");
  text->setAttributes({0, 2}, Underlined(1, DejaVuSans(60)));
  text->setAttributes({2, 2}, Underlined(1, DejaVuSans(10)));
  const auto decorations = DecorationsOf(LineOf(text));
  ASSERT_EQ(decorations.size(), 1);
  EXPECT_EQ(decorations[0].segment.thickness, 3);

  text = Cells(u"ab cd");
  text->setAttributes({0, 5}, Underlined(1, DejaVuSans(10)));
  const double y = DecorationsOf(LineOf(text)).at(0).segment.y;
  text->setAttributes({2, 1}, Underlined(1, DejaVuSans(60)));
  const auto words = DecorationsOf(LineOf(text));
  ASSERT_EQ(words.size(), 1);
  EXPECT_EQ(words[0].segment.thickness, 1) << "a space has no say";
  EXPECT_EQ(words[0].segment.y, y);
}

TEST(DecorationTest, FollowsOverrides) {
  const auto style = PLNumber::Make(1);
  const auto added = PLDictionary::Make({{kQLUnderlineStyleAttributeName, style.get()}});
  const auto removed = PLDictionary::Make({{kQLUnderlineStyleAttributeName, kPLNull}});
  const auto middle = [](const PLDictionary* changes) {
    return [=](PLIndex index, PLRange* range) {
      *range = index < 2 ? PLRange{0, 2} : index < 5 ? PLRange{2, 3} : PLRange{5, 3};
      return index >= 2 && index < 5 ? changes : nullptr;
    };
  };
  EXPECT_EQ(PlacesOf(DecorationsOf(LineOf(Cells(u"abcdefgh")), 1, 0, middle(added))), "2-5");
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  const auto recoloured = PLDictionary::Make({{kQLForegroundColorAttributeName, red}});
  const auto line = LineOf(u"abcdefgh", Underlined(1, CellFont()));
  EXPECT_TRUE(PLEqual(DecorationsOf(line, 1, 0, middle(recoloured)).at(1).color, red));
  EXPECT_EQ(PlacesOf(DecorationsOf(line, 1, 0, middle(removed))), "0-2 5-8");

  std::string visited;
  _QLLineEnumerateDecorations(line, nullptr, middle(removed),
                              [&](QLLineDecorationType, double width, double, PLTypeRef, bool, double,
                                  uint32_t, DRPoint origin, PLRange runs) {
                                visited += std::to_string(int(origin.x)) + "+" + std::to_string(int(width)) +
                                           " in " + std::to_string(runs.length) + "; ";
                              });
  EXPECT_EQ(visited, "0+20 in 1; 50+30 in 1; ");
}

bool IsWhole(double value) { return std::abs(value - std::round(value)) < 1e-6; }

TEST(DecorationTest, CoversWholePixels) {
  for (const double scale : {1.0, 2.0, 3.0}) {
    for (const double baseline : {0.0, 0.25, 0.5, 7.9}) {
      for (double size = 9; size <= 60; size += 1.5) {
        for (const int32_t style : {kQLDecorationSingle, kQLDecorationThick, kQLDecorationDouble}) {
          const auto line = LineOf(u"abc", Underlined(style, DejaVuSans(size)));
          const auto segment = DecorationsOf(line, scale, baseline).at(0).segment;
          const std::string where = std::to_string(size) + " x " + std::to_string(scale) + " at " +
                                    std::to_string(baseline) + ", style " + std::to_string(style);
          EXPECT_EQ(segment.doubleLineOffset, style == kQLDecorationDouble ? segment.thickness : 0);
          const double top = segment.y + segment.doubleLineOffset + segment.thickness / 2;
          EXPECT_LT(top, 0) << where;
          EXPECT_GT(segment.y, -size / 2) << where;
          EXPECT_TRUE(IsWhole(segment.thickness * scale)) << where;
          EXPECT_TRUE(IsWhole((baseline + top) * scale)) << where;
        }
      }
    }
  }
}

TEST(DecorationTest, IsThickerThanASingleLineWhereItIsThick) {
  for (double size = 8; size <= 24; ++size) {
    const auto thickness = [&](int32_t style) {
      return DecorationsOf(LineOf(u"a", Underlined(style, DejaVuSans(size)))).at(0).segment.thickness;
    };
    EXPECT_GT(thickness(kQLDecorationThick), thickness(kQLDecorationSingle)) << size;
  }
}

// Thumbnails have no room for a whole pixel, however far letters reach down.
TEST(DecorationTest, IsThinInThumbnailsOfAnyScript) {
  for (const PLStringRef name : {PLSTR("NotoSans-Regular"), PLSTR("NotoNaskhArabic-Regular")}) {
    const auto font = PLAdopt(QLFontCreateWithName(name, 20, nullptr));
    const auto line = LineOf(u"abc", Underlined(kQLDecorationSingle, font));
    EXPECT_LT(DecorationsOf(line, 0.25).at(0).segment.thickness * 0.25, 0.5);
  }
}

TEST(DecorationTest, StrikesThroughWholePixels) {
  for (const double scale : {1.0, 2.0}) {
    for (const double baseline : {0.0, 0.25, 7.9}) {
      for (double size = 12; size <= 60; size += 1.5) {
        const auto line = LineOf(u"abc", Struck(DejaVuSans(size)));
        const auto segment = DecorationsOf(line, scale, baseline).at(0).segment;
        EXPECT_TRUE(IsWhole(segment.thickness * scale)) << size;
        EXPECT_TRUE(IsWhole((baseline + segment.y + segment.thickness / 2) * scale)) << size;
      }
    }
  }
}

// The font's own line is a fifth of a pixel thick at first.
TEST(DecorationTest, CoversWholePixelsInFontsWithAThinLine) {
  TableWriter post;
  post.u32(0x30000).u32(0).u16({-100, 15}).u32(0).u32(0).u32(0).u32(0).u32(0);
  const auto face = FixtureFace("Plain.ttf", {{Tag("post"), BytesOf(post)}});
  for (const double size : {13.0, 33.3}) {
    for (const double scale : {1.0, 2.0}) {
      for (const int32_t style : {kQLDecorationSingle, kQLDecorationDouble}) {
        const auto line = LineOf(u"AB", Underlined(style, FontOf(face, size)));
        EXPECT_NEAR(DecorationsOf(line, scale).at(0).segment.thickness * scale, 1, 1e-6) << size << style;
      }
    }
  }
}

TEST(DecorationTest, CoversWholePixelsBesideColumns) {
  for (const auto& [language, side] : {std::pair(u"ja", 1), {u"zh", -1}}) {
    for (const double scale : {1.0, 1.5, 2.0}) {
      for (const double baseline : {0.0, 0.3, 7.5}) {
        for (const int32_t style : {kQLDecorationSingle, kQLDecorationThick, kQLDecorationDouble}) {
          const auto attributes = PLMake<PLMutableDictionary>(Underlined(style, DejaVuSans(13)).get());
          attributes->set(kQLVerticalFormsAttributeName, kPLBooleanTrue);
          attributes->set(kQLLanguageAttributeName, PLString::Make(language).get());
          const auto line = LineOf(u"abc", attributes);
          const auto decoration = DecorationsOf(line, scale, baseline).at(0);
          const double thickness = decoration.segment.thickness;
          // The edge towards the letters, of the line that is next to them.
          const double nearest = side < 0 ? decoration.pieces.back().start.y : decoration.pieces[0].start.y;
          const double edge = nearest - side * thickness / 2;
          EXPECT_TRUE(IsWhole(thickness * scale)) << scale;
          EXPECT_TRUE(IsWhole((baseline + edge) * scale)) << edge;
          EXPECT_GE(side * edge, line->object.Ascent() - 1e-6);
          EXPECT_LT(side * edge, line->object.Ascent() + 1 / scale);
        }
      }
    }
  }
}

TEST(DecorationTest, CoversWholePixelsUnderRaisedText) {
  const auto attributes = PLMake<PLMutableDictionary>(Underlined(1, DejaVuSans(20)).get());
  attributes->set(kQLBaselineOffsetAttributeName, PLNumber::Make(20).get());
  const auto segment = DecorationsOf(LineOf(u"abc", attributes), 2, 7.9).at(0).segment;
  EXPECT_TRUE(IsWhole((7.9 + segment.y + segment.thickness / 2) * 2)) << segment.y;
}

TEST(DecorationTest, HasPatternsInUnitsOfASingleLine) {
  const struct {
    int32_t style;
    std::vector<double> lengths;
  } kCases[] = {
      {kQLDecorationSingle, {}},
      {kQLDecorationSingle | kQLDecorationDotted, {3, 3}},
      {kQLDecorationThick | kQLDecorationDashed, {10, 5}},
      {kQLDecorationThick | kQLDecorationDashDot, {10, 3, 3, 3}},
      {kQLDecorationSingle | kQLDecorationDashDotDot, {10, 3, 3, 3, 3, 3}},
      {kQLDecorationSingle | 0x700, {}},
  };
  for (const auto& [style, lengths] : kCases) {
    const auto decoration = DecorationsOf(LineOf(u"abc", Underlined(style, DejaVuSans(40)))).at(0);
    std::vector<double> expected = lengths;
    for (double& length : expected) length *= decoration.segment.thickness / (style & 7);
    EXPECT_EQ(decoration.dashes, expected) << style;
  }
}

TEST(DecorationTest, IsOnTheOtherSideOfJapaneseColumns) {
  for (const auto& [language, isMirrored] : {std::pair(u"ja", true), {u"ko-KR", true}, {u"zh", false}}) {
    const auto name = PLString::Make(language);
    auto attributes = PLMake<PLMutableDictionary>(Underlined(1, DejaVuSans(20)).get());
    attributes->set(kQLVerticalFormsAttributeName, kPLBooleanTrue);
    attributes->set(kQLLanguageAttributeName, name);
    const auto decoration = DecorationsOf(LineOf(u"abc", attributes)).at(0);
    ASSERT_EQ(decoration.pieces.size(), 1);
    EXPECT_LT(decoration.segment.y, 0);
    EXPECT_EQ(decoration.pieces[0].start.y, isMirrored ? -decoration.segment.y : decoration.segment.y);

    // Sideways text has no vertical font.
    attributes->remove(kQLVerticalFormsAttributeName);
    const auto options = PLDictionary::Make({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}});
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(
        PLMake<PLAttributedString>(PLString::Make(u"abc").get(), attributes), options));
    const auto sideways = DecorationsOf(PLAdopt(QLTypesetterCreateLine(typesetter, {}))).at(0);
    EXPECT_EQ(sideways.pieces.at(0).start.y < 0, !isMirrored);
  }
}

// Along the underline, ink of letters and underline never meet. It is as long as the text, whatever the
// matrices of the font and the context do to that.
TEST(DecorationTest, StepsAroundLetters) {
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  const auto face = PLShare(DejaVuSans(40)->object.GetBaseFont());
  constexpr DRAffineTransform kPlain, kWide{1.5, 0, 0, 1, 0, 0}, kSlanted{1, 0, 0.3, 1, 0, 0};
  const auto telugu = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansTelugu-Regular"), 40, nullptr)),
             mono = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSansMono"), 40, nullptr));
  const struct {
    std::u16string_view text;
    TPLRef<QLFont> font;
    DRAffineTransform textMatrix;
    size_t pieces;
  } kCases[] = {
      {u"agypsy (jQ)m", FontOf(face, 40, &kPlain), kPlain, 8},
      {u"agypsy (jQ)m", FontOf(face, 40, &kWide), kPlain, 8},
      {u"agypsy (jQ)m", FontOf(face, 40, &kSlanted), kPlain, 8},
      {u"agypsy (jQ)m", FontOf(face, 40, &kPlain), kSlanted, 8},
      {u"రాష్ట్రీయము", telugu, kPlain, 3},     // a mark begins left of the letter before it
      {u"\u0624\u0650", mono, kPlain, 2},  // and one ends left of the letter's end
  };
  for (const auto& [text, font, textMatrix, pieces] : kCases) {
    const auto line = LineOf(text, Underlined(1, font, red));
    const Canvas canvas(500, 60), plain(500, 60);
    for (const auto& [context, drawn] :
         {std::pair(canvas.context, line), {plain.context, LineOf(text, InFont(font))}}) {
      DRContextSetTextMatrix(context, textMatrix);
      DRContextSetTextPosition(context, 10, 20);
      QLLineDraw(drawn, context);
    }
    const auto decoration = DecorationsOf(line, 1, 20).at(0);
    EXPECT_GE(decoration.pieces.size(), pieces);

    std::string row;
    for (int x = 0; x < 500; ++x) {
      const int y = int(20 + decoration.segment.y);
      row += plain(x, y) != kNothing ? '#' : canvas(x, y) != kNothing ? '_' : '.';
    }
    EXPECT_THAT(row, testing::HasSubstr("_..#")) << row;
    EXPECT_THAT(row, testing::Not(testing::HasSubstr("_#"))) << row;
    EXPECT_THAT(row, testing::Not(testing::HasSubstr("#_"))) << row;
    EXPECT_NEAR(double(row.rfind('_')), 10 + line->object.Width(), 1.5) << row;
  }
}

// As under the letter of an access key.
TEST(DecorationTest, IsSeenUnderASingleLetter) {
  const struct {
    std::u16string_view text;
    PLRange letter;
    PLRange cluster;
    const char* why;
    int style = kQLDecorationSingle;
  } kCases[] = {
      {u"big", {2, 1}, {2, 1}, "steps around the letter would leave nothing"},
      {u"jam", {0, 1}, {0, 1}, ""},
      {u"بلا", {2, 1}, {1, 1}, "the alef of a ligature has no width"},
      {u"gym", {0, 2}, {0, 2}, "what is left may be a gap between dots", 0x101},
  };
  for (const auto& [text, letter, cluster, why, style] : kCases) {
    const auto underlined = [&](PLRange range) {
      const auto string =
          PLMake<PLMutableAttributedString>(PLString::Make(text).get(), InFont(DejaVuSans(13)));
      string->setAttribute(range, kQLUnderlineStyleAttributeName, PLNumber::Make(style).get());
      return DecorationsOf(LineOf(string));
    };
    const auto found = underlined(letter), expected = underlined(cluster);
    ASSERT_EQ(found.size(), 1) << why;
    EXPECT_GT(found[0].segment.width, 3) << why;
    EXPECT_NEAR(found[0].segment.x, expected[0].segment.x, 1e-6) << why;
    ASSERT_EQ(found[0].pieces.size(), 1) << why;
    EXPECT_GE(found[0].pieces[0].end.x - found[0].pieces[0].start.x, found[0].segment.width) << why;
  }
}

TEST(DecorationTest, LeavesInvisibleCharactersHidden) {
  const auto text =
      PLMake<PLMutableAttributedString>(PLString::Make(u"a\u00ADb").get(), InFont(DejaVuSans(13)));
  text->setAttribute({1, 1}, kQLUnderlineStyleAttributeName, PLNumber::Make(1).get());
  const auto line = LineOf(text);
  EXPECT_TRUE(DecorationsOf(line).empty());
  EXPECT_EQ(line->object.RunCount(), 2);
}

TEST(DecorationTest, KeepsClearOfPlattersAndPictures) {
  const auto text = PLMake<PLMutableAttributedString>(PLString::Make(u"a Esc \uFFFC b").get(),
                                                      Underlined(1, DejaVuSans(13)));
  text->setAttribute({2, 3}, kQLTextEncapsulationAttributeName, PLDictionary::Make({}).get());
  const auto square = PLAdopt(DRBitmapContextCreateImage(Canvas(8, 8).context));
  const auto provider = PLAdopt(QLImageProviderCreate(
      {.copyImageForProposedSize = [&](DRSize proposed, double, DRPoint* offset, DRSize* size) {
        *size = proposed;
        *offset = {0, -proposed.height / 2};
        return TPLRef(square).detach();
      }}));
  text->setAttribute({6, 1}, kQLAdaptiveImageProviderAttributeName, provider);
  const auto line = LineOf(text);
  const auto decoration = DecorationsOf(line).at(0);
  const auto platter = PLAdopt(QLRunCopyEncapsulationPath(line->object.RunObjectAt(1)));
  EXPECT_LT(decoration.segment.y + decoration.segment.thickness / 2, DRPathGetBoundingBox(platter).origin.y);
  const DRRect picture = QLRunGetImageBounds(line->object.RunObjectAt(3), nullptr, {});
  ASSERT_EQ(decoration.pieces.size(), 2);
  EXPECT_LT(decoration.pieces[0].end.x, picture.origin.x);
  EXPECT_GT(decoration.pieces[1].start.x, picture.origin.x + picture.size.width);
}

TEST(DecorationTest, GoesOnBelowEmoji) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans"), 15, nullptr));
  const auto decorations = DecorationsOf(LineOf(u"🏠 Home 🎉 and", Underlined(1, font)));
  ASSERT_EQ(decorations.size(), 1);
  EXPECT_EQ(decorations[0].pieces.size(), 1);
}

// A text matrix enlarges and turns each glyph, but not the way from one to the next.
TEST(DecorationTest, IsAsLongAsTheTextUnderAnyTextMatrix) {
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  const auto underlined = Underlined(1, CellFont(), red);
  const auto hanging = PLMake<PLMutableDictionary>(underlined.get());
  hanging->set(kQLParagraphStyleAttributeName, HangingStyle().get());
  const auto plain = LineOf(u"abc", underlined), inMargin = LineOf(u"‘abc", hanging);
  for (const DRAffineTransform& matrix :
       {DRAffineTransform{1, 0, 0, 1, 10, 20}, {1.5, 0, 0, 1.5, 10, 20}, {0, 1, -1, 0, 10, 20}}) {
    for (const auto& [line, start] : {std::pair(plain, 10), {inMargin, 0}}) {
      const Canvas canvas(60, 40);
      DRContextSetTextMatrix(canvas.context, matrix);
      QLLineDraw(line, canvas.context);
      int first = 60, last = 0;
      for (int i = 0; i < 60 * 40; ++i) {
        if (canvas(i % 60, i / 60) != kRed) continue;
        first = std::min(first, i % 60);
        last = std::max(last, i % 60);
      }
      EXPECT_EQ(first, start) << matrix.a;
      EXPECT_EQ(last, 39) << matrix.a;
    }
  }
}

TEST(DecorationTest, KeepsItsPatternWhenOnlyAPartIsInSight) {
  const auto line = LineOf(u"abcdefghij", Underlined(kQLDecorationSingle | kQLDecorationDashDot, CellFont()));
  const auto row = [&](PLIndex width, double x) {
    Canvas canvas(width, 20);
    DRContextSetTextPosition(canvas.context, x, 10);
    QLRunDrawDecorations(line->object.RunObjectAt(0), canvas.context, {});
    return canvas.row(int(std::floor(10 + DecorationsOf(line, 1, 10).at(0).segment.y)));
  };
  EXPECT_THAT(row(40, -37),
              testing::AllOf(testing::HasSubstr("#."), testing::Eq(row(110, 0).substr(37, 40))));
}

TEST(DecorationTest, IsDrawnForARunByItself) {
  for (const char16_t* const text : {u"abcdef", u" bcdef"}) {
    const auto line = LineOf(text, Underlined(1, CellFont()));
    const double y = DecorationsOf(line, 1, 10).at(0).segment.y;
    Canvas canvas(70, 20);
    DRContextSetTextPosition(canvas.context, 5, 10);
    QLRunDrawDecorations(line->object.RunObjectAt(0), canvas.context, {2, 3});
    QLRunDrawDecorations(nullptr, canvas.context, {0, 1});
    EXPECT_EQ(canvas.row(int(std::floor(10 + y))),
              std::string(25, '.') + std::string(30, '#') + std::string(15, '.'));
  }
}

}  // namespace
