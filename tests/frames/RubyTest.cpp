#include <gmock/gmock.h>

#include "frames/runs/TRubyAnnotation.h"
#include "platform/bedrock/KXArchive.h"
#include "support/SpecialRuns.h"

namespace {

using testing::ElementsAre;
using Alignment = QLRubyAlignment;
using Overhang = QLRubyOverhang;
using enum QLRubyPosition;

TPLRef<const QLRubyAnnotation> Ruby(std::u16string_view text, QLRubyPosition position = Before,
                                    Alignment alignment = Alignment::Auto, Overhang overhang = Overhang::Auto,
                                    const PLDictionary* attributes = nullptr) {
  return PLAdopt(
      QLRubyAnnotationCreateWithAttributes(alignment, overhang, position, PLString::Make(text), attributes));
}

// An installed font: ruby takes its font by a descriptor. Ideographs and kana are 20 wide, those of ruby 10.
TPLRef<PLMutableAttributedString> Japanese(std::u16string_view characters, PLRange base = {},
                                           const QLRubyAnnotation* ruby = nullptr) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 20, nullptr));
  const auto text = PLMake<PLMutableAttributedString>(PLString::Make(characters), InFont(font));
  if (ruby) text->setAttribute(base, kQLRubyAnnotationAttributeName, ruby);
  return text;
}

TPLRef<const QLLine> RubyOf(const QLLine* line, PLIndex run, QLRubyPosition position = Before) {
  return PLAdopt(QLRunCopyRubyAnnotationLineForPosition(RunOf(line, run), position));
}

TEST(RubyAnnotation, HasNoRubyOfItsOwn) {
  const auto annotationOf = [](const QLRubyAnnotation* inner) {
    return PLAdopt(QLRubyAnnotationCreateWithAttributedString(Alignment::Auto, Overhang::Auto, Before,
                                                              Japanese(u"かな", {0, 2}, inner)));
  };
  const auto ascentWith = [](const QLRubyAnnotation* ruby) {
    double ascent = 0;
    QLLineGetTypographicBounds(LineOf(Japanese(u"字", {0, 1}, ruby)), &ascent, nullptr, nullptr);
    return ascent;
  };
  auto deep = annotationOf(nullptr);
  const double plain = ascentWith(deep);
  for (int level = 0; level < 30; ++level) deep = annotationOf(deep);
  EXPECT_EQ(ascentWith(deep), plain);
}

TEST(RubyAnnotation, KeepsWhatItIsGivenAndEqualsOnlyItself) {
  const auto factor = With({{kQLRubyAnnotationSizeFactorAttributeName, PLNumber::Make(0.3)}});
  const auto ruby = Ruby(u"a", InterCharacter, Alignment::End, Overhang::Neither, factor);
  const auto copy = PLAdopt(QLRubyAnnotationCreateCopy(ruby));
  EXPECT_FALSE(PLEqual(ruby, copy));
  EXPECT_EQ(PLHash(ruby), PLHash(copy));
  EXPECT_NE(PLHash(ruby), PLHash(Ruby(u"b", InterCharacter, Alignment::End, Overhang::Neither, factor)));
  EXPECT_EQ(QLRubyAnnotationGetSizeFactor(copy), 0.3);

  const std::string_view allowed[] = {"KXRubyAnnotation"};
  const auto read = KXUnarchive(KXArchive(PLSTR("root"), ruby)->bytes(), PLSTR("root"), allowed);
  const auto* const back = PLCast<QLRubyAnnotation>(read);
  EXPECT_EQ(QLRubyAnnotationGetSizeFactor(back), double(0.3f));
  EXPECT_EQ(QLRubyAnnotationGetAlignment(back), Alignment::End);
  EXPECT_EQ(QLRubyAnnotationGetOverhang(back), Overhang::Neither);
  for (int i = 0; i < 6; ++i)
    EXPECT_EQ(QLRubyAnnotationGetTextForPosition(back, QLRubyPosition(i)) != nullptr, i == 2);

  EXPECT_EQ(QLRubyAnnotationGetAlignment(nullptr), Alignment::Invalid);
  for (const auto empty :
       {QLRubyAnnotationCreate({}, {}, 0.5, nullptr),
        QLRubyAnnotationCreateWithAttributes({}, {}, QLRubyPosition(4), PLSTR("a"), nullptr),
        QLRubyAnnotationCreateWithAttributedString({}, {}, Before, Japanese(u""))})
    EXPECT_EQ(RubyOf(LineOf(Japanese(u"字", {0, 1}, PLAdopt(empty))), 0), nullptr);
}

TEST(RubyRun, AlignsRubyAndBase) {
  const struct {
    const char16_t *text, *ruby;  // the base lies between the first character and the last
    Alignment alignment;
    Overhang overhang;
    std::vector<double> base;  // with the glyph that follows
    std::vector<double> above;
  } cases[] = {
      {u"の字の", u"ああああ", Alignment::Auto, Overhang::Auto, {25, 50}, {15, 25, 35, 45}},
      {u"の字の", u"ああああ", Alignment::Center, Overhang::Neither, {30, 60}, {20, 30, 40, 50}},
      {u"の字の", u"ああああ", Alignment::Center, Overhang::Start, {25, 55}, {15, 25, 35, 45}},
      {u"の字の", u"ああああ", Alignment::Center, Overhang::End, {30, 55}, {20, 30, 40, 50}},
      {u"の字の", u"ああああ", Alignment::Start, Overhang::Auto, {20, 55}, {20, 30, 40, 50}},
      {u"の字の", u"ああああ", Alignment::End, Overhang::Auto, {35, 55}, {15, 25, 35, 45}},
      {u"の字の", u"ああああ", Alignment::Unmoved, Overhang::Auto, {20, 40}, {20, 30, 40, 50}},
      {u"の漢字の",
       u"ああああああ",
       Alignment::DistributeSpace,
       Overhang::Auto,
       {22.5, 47.5, 70},
       {15, 25, 35, 45, 55, 65}},
      {u"の漢字の",
       u"ああああああ",
       Alignment::DistributeSpace,
       Overhang::Start,
       {27.5, 55, 75},
       {15, 25, 35, 45, 55, 65}},
      {u"の漢字の",
       u"ああああああ",
       Alignment::DistributeSpace,
       Overhang::Neither,
       {25, 55, 80},
       {20, 30, 40, 50, 60, 70}},
      {u"の漢字の",
       u"ああああああ",
       Alignment::DistributeLetter,
       Overhang::Neither,
       {20, 60, 80},
       {20, 30, 40, 50, 60, 70}},
      {u"の漢字の", u"ああ", Alignment::Start, Overhang::Auto, {20, 40, 60}, {20, 30}},
      {u"の漢字の", u"ああ", Alignment::Center, Overhang::Auto, {20, 40, 60}, {30, 40}},
      {u"の漢字の", u"ああ", Alignment::End, Overhang::Auto, {20, 40, 60}, {40, 50}},
      {u"の漢字の", u"あ", Alignment::Auto, Overhang::Auto, {20, 40, 60}, {35}},
      {u"の漢字の", u"ああ", Alignment::Auto, Overhang::Auto, {20, 40, 60}, {25, 45}},
      {u"の漢字の", u"あああ", Alignment::DistributeLetter, Overhang::Auto, {20, 40, 60}, {20, 35, 50}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const PLRange base{1, PLIndex(c.base.size()) - 1};
    const auto line = LineOf(Japanese(c.text, base, Ruby(c.ruby, Before, c.alignment, c.overhang)));
    const auto places = PlacesOf(line);
    EXPECT_EQ(std::vector(places.begin() + 1, places.end()), c.base);
    EXPECT_EQ(PlacesOf(RubyOf(line, 1)), c.above);
    EXPECT_DOUBLE_EQ(line->object.Width(), c.base.back() + (c.alignment == Alignment::Unmoved ? 40 : 20));
  }
}

TEST(RubyRun, KeepsWordsWholeAndApart) {
  const struct {
    const char16_t *base, *ruby;
  } whole[] = {{u"漢字漢字", u"Nara"}, {u"Nara", u"ああああああああ"}};
  for (const auto& [base, ruby] : whole) {
    const auto lineWith = [&](Alignment alignment) {
      return LineOf(Japanese(base, {0, 4}, Ruby(ruby, Before, alignment)));
    };
    const auto line = lineWith(Alignment::Auto), centred = lineWith(Alignment::Center);
    EXPECT_EQ(PlacesOf(line), PlacesOf(centred));
    EXPECT_EQ(PlacesOf(RubyOf(line, 0)), PlacesOf(RubyOf(centred, 0)));
  }

  for (const char16_t* bases : {u"漢字漢字", u"漢字 漢字", u"漢字i漢字"}) {
    for (const char16_t* word : {u"Kyoto", u"Kumamo", u"Washington"}) {
      const PLIndex second = bases[2] == u'漢' ? 2 : 3;
      const auto text = Japanese(bases, {0, 2}, Ruby(word));
      text->setAttribute({second, 2}, kQLRubyAnnotationAttributeName, Ruby(word));
      const auto line = LineOf(text);
      const auto first = RubyOf(line, 0), next = RubyOf(line, second - 1);
      EXPECT_GE(PlacesOf(next)[0] - PlacesOf(first)[0] - first->object.Width(), 2.5 - 1e-6) << second;
    }
  }
}

TEST(RubyRun, IsAsLargeAsItsFactorSays) {
  const auto ruby = [](double factor) {
    return Ruby(u"あ", Before, Alignment::Auto, Overhang::Auto,
                With({{kQLRubyAnnotationSizeFactorAttributeName, PLNumber::Make(factor)}}));
  };
  const auto text = Japanese(u"漢字", {0, 1}, ruby(0.5));
  text->setAttribute({1, 1}, kQLRubyAnnotationAttributeName, ruby(0.25));
  const auto line = LineOf(text);
  EXPECT_EQ(RubyOf(line, 0)->object.Width(), 10);
  EXPECT_EQ(RubyOf(line, 1)->object.Width(), 5);
}

TEST(RubyRun, OverhangsNeitherTheMarginNorOtherRubyAndLinesOfOneTextStayApart) {
  const auto text = Japanese(u"の漢字の", {1, 1}, Ruby(u"ああああ", Before, Alignment::Center));
  text->setAttribute({2, 1}, kQLRubyAnnotationAttributeName, Ruby(u"いいいい", Before, Alignment::Center));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  const auto whole = PLAdopt(QLTypesetterCreateLine(typesetter, {})),
             part = PLAdopt(QLTypesetterCreateLine(typesetter, {1, 2}));
  EXPECT_THAT(PlacesOf(part), ElementsAre(10, 50));
  EXPECT_THAT(PlacesOf(whole), ElementsAre(0, 25, 65, 90));
  EXPECT_EQ(PlacesOf(RubyOf(part, 0))[0], 0);
  EXPECT_EQ(PlacesOf(RubyOf(whole, 1))[0], 15);
}

TEST(RubyRun, StandsOnceOverABaseOfSeveralRuns) {
  const auto rubyPlaces = [](const QLLine* line) {
    std::vector<double> all;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
      if (const auto ruby = RubyOf(line, i)) std::ranges::copy(PlacesOf(ruby), std::back_inserter(all));
    }
    return all;
  };
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  for (const char16_t* reading : {u"ああ", u"ああああああ"}) {
    const auto whole = Japanese(u"のの漢字のの", {2, 2}, Ruby(reading));
    const auto split = PLMake<PLMutableAttributedString>(*whole);
    split->setAttribute({3, 1}, kQLForegroundColorAttributeName, red);
    const std::function<QLLineRef(QLLineRef)> changes[] = {
        [](QLLineRef line) { return TPLRef(line).detach(); },
        [](QLLineRef line) { return QLLineCreateJustifiedLine(line, 1, 200); },
        [](QLLineRef line) {
          return QLLineCreateTruncatedLineWithTokenHandler(line, 90, QLLineTruncationType::End, {});
        },
        [](QLLineRef line) {
          return QLLineCreateTruncatedLineWithTokenHandler(line, 90, QLLineTruncationType::Start, {});
        },
        [](QLLineRef line) {
          return QLLineCreateTruncatedLineWithTokenHandler(line, 115, QLLineTruncationType::Start, {});
        }};
    for (const auto& change : changes) {
      SCOPED_TRACE(&change - changes);
      const auto expected = PLAdopt(change(LineOf(whole))), line = PLAdopt(change(LineOf(split)));
      EXPECT_EQ(PlacesOf(line), PlacesOf(expected));
      EXPECT_EQ(rubyPlaces(line), rubyPlaces(expected));
      EXPECT_DOUBLE_EQ(line->object.Width(), expected->object.Width());
    }
    EXPECT_EQ(QLTypesetterSuggestLineBreak(PLAdopt(QLTypesetterCreateWithAttributedString(split)), 0, 75), 2);
  }

  // Split by font fallback, by direction, and by orientation in a column.
  for (const char16_t* characters : {u"第1回", u"a\u05D0b", u"\u05D0\u05D1b"}) {
    const auto text = Japanese(characters, {0, 3}, Ruby(u"ああ"));
    EXPECT_EQ(rubyPlaces(VerticalLineOf(text)).size(), 2u);
    text->setAttribute({0, 3}, kQLFontAttributeName, DejaVuSans(20));
    EXPECT_EQ(rubyPlaces(LineOf(text)).size(), 2u);
    ExpectInkAsItsBounds(LineOf(text));
  }
}

TEST(RubyRun, KeepsItsRoomAtTheEndOfARightToLeftLineAndBeforeAHyphen) {
  const auto ruby = Ruby(u"ああああ", Before, Alignment::Center, Overhang::Neither);
  EXPECT_EQ(PlacesOf(RubyOf(LineOf(Japanese(u"\u05D0", {0, 1}, ruby)), 0))[0], 0);
  const auto hyphenated = PLAdopt(
      QLLineCreateHyphenatedLineWithOffset(LineOf(Japanese(u"字の", {0, 1}, ruby)), 0, 1, PLSTR("-"), 0));
  EXPECT_THAT(PlacesOf(hyphenated), ElementsAre(10, 40));
  EXPECT_EQ(RubyOf(hyphenated, 1), nullptr);
}

TEST(RubyRun, KeepsItsRoomBeforeAHyphenWhenItsBaseIsTrackedByKashidas) {
  const auto text = Japanese(u"\u0628\u0628\u0628", {0, 2}, Ruby(u"ああああああ"));
  text->setAttribute({0, 3}, kQLFontAttributeName, DejaVuSans(20));
  text->setAttribute({0, 3}, kQLTrackingAttributeName, PLNumber::Make(3.0));
  const auto line = LineOf(text);
  const auto hyphenated = PLAdopt(QLLineCreateHyphenatedLineWithOffset(line, 0, 0, PLSTR("-"), 0));
  EXPECT_EQ(hyphenated->object.RunAt(2).storageRange.Width(), line->object.RunAt(1).storageRange.Width());
}

TEST(RubyRun, StandsInEachPosition) {
  const auto plain = LineOf(Japanese(u"の字の"));
  const double ascent = plain->object.Ascent(), descent = plain->object.Descent();
  constexpr double kAboveEmBox = 17.6, kBelowEmBox = 2.4, kRuby = 10;
  const struct {
    QLRubyPosition position;
    const char16_t* ruby;
    double width, ascent, descent;
  } cases[] = {{Before, u"あい", 60, kAboveEmBox + kRuby, descent},
               {After, u"あい", 60, ascent, kBelowEmBox + kRuby},
               {Inline, u"あい", 80, ascent, descent},
               {InterCharacter, u"ㄏㄢ", 70, ascent, descent},
               {InterCharacter, u"ㄏㄢˋ", 80, ascent, descent},
               {InterCharacter, u"ㄏㄢ˙", 70, ascent, descent},
               {InterCharacter, u"ㄔㄨㄤ", 70, ascent, kBelowEmBox + kRuby / 2},
               {InterCharacter, u"ㄔㄨㄤㄔㄨㄤ", 70, kAboveEmBox + kRuby, kBelowEmBox + kRuby}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto text = Japanese(u"の字の", {1, 1}, Ruby(c.ruby, c.position));
    const auto line = LineOf(text);
    EXPECT_NEAR(line->object.Width(), c.width, 1e-3);
    EXPECT_NEAR(line->object.Ascent(), c.ascent, 1e-4);
    EXPECT_NEAR(line->object.Descent(), c.descent, 1e-4);
    EXPECT_EQ(RubyOf(line, 1, ToneMark) != nullptr, c.ruby[2] == u'ˋ');
    text->erase({2, 1});  // so that the ruby is at the edge of the ink
    ExpectInkAsItsBounds(LineOf(text));
    ExpectInkAsItsBounds(VerticalLineOf(text));
  }
  const auto heightInColumn = [](const char16_t* ruby) {
    const auto text = Japanese(u"字", {0, 1}, Ruby(ruby, InterCharacter));
    return QLLineGetImageBounds(VerticalLineOf(text), nullptr).size.height;
  };
  const auto inkOf = [](const char16_t* ruby) {
    return QLLineGetImageBounds(LineOf(Japanese(u"一", {0, 1}, Ruby(ruby, InterCharacter))), nullptr);
  };
  const DRRect sign = inkOf(u"ㄧ"), withTone = inkOf(u"ㄧˋ");
  EXPECT_GT(withTone.origin.y + withTone.size.height, sign.origin.y + sign.size.height)
      << "beside the upper corner of a single sign";
  EXPECT_LT(heightInColumn(u"ㄏㄢˋ"), heightInColumn(u"ㄏㄢ") + 10) << "the tone mark is right beside them";
  const auto light =
      RubyOf(LineOf(Japanese(u"字", {0, 1}, Ruby(u"ㄉㄜ˙", InterCharacter))), 0, InterCharacter);
  EXPECT_EQ(light->object.Stream()->CopyChars()->view(), u"˙ㄉㄜ");
}

TEST(RubyRun, StandsBesideWordsInAColumnAndHasWordsToo) {
  const auto latinRuby = Japanese(u"北京", {0, 2}, Ruby(u"Beijing"));
  EXPECT_EQ(RubyOf(VerticalLineOf(latinRuby), 0)->object.Width(),
            RubyOf(LineOf(latinRuby), 0)->object.Width());

  const auto latinBase = Japanese(u"Tokyo", {0, 5}, Ruby(u"とうきょう"));
  const auto line = VerticalLineOf(latinBase);
  const DRRect ink = QLLineGetImageBounds(line, nullptr);
  EXPECT_LT(ink.origin.y + ink.size.height, line->object.Ascent());
  ExpectInkAsItsBounds(line);
}

TEST(RubyRun, TakesItsAttributesFromTheAnnotationAndTheBase) {
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  const auto shadow = PLAdopt(KXShadowCreate({0, -1}, 0, red));
  const auto firstRun = [&](const QLRubyAnnotation* ruby) {
    const auto text = Japanese(u"字", {0, 1}, ruby);
    text->setAttribute({0, 1}, kQLForegroundColorAttributeName, red);
    text->setAttribute({0, 1}, kKXShadowAttributeName, shadow);
    return PLShare(RunOf(RubyOf(LineOf(text), 0), 0));
  };
  const auto size = [&](const QLRubyAnnotation* ruby) { return firstRun(ruby)->run().Font().GetSize(); };
  for (const auto& own : {With({}), With({{kQLForegroundColorAttributeName, PLSTR("#00f")}})})
    EXPECT_EQ(firstRun(Ruby(u"a", Before, {}, {}, own))->run().attributes.foregroundColor.get(), red.get());
  EXPECT_EQ(size(Ruby(u"a", Before, {}, {}, InFont(DejaVuSans(7)))), 7);
  EXPECT_EQ(size(Ruby(u"あいうえ", Before, {}, {},
                      With({{kQLRubyAnnotationScaleToFitAttributeName, kPLBooleanTrue}}))),
            5);
  EXPECT_EQ(size(PLAdopt(QLRubyAnnotationCreateWithAttributedString({}, {}, Before, Japanese(u"あ")))), 20);

  const auto alone =
      Ruby(u"あ", Before, {}, {}, With({{kQLRubyAnnotationDrawBaseTextAttributeName, kPLBooleanFalse}}));
  for (const Drawn way : kWaysToDraw)
    EXPECT_GT(InkOf(LineOf(Japanese(u"字", {0, 1}, alone)), way).origin.y, 17);
}

// Or a selection would hide the rest of the ruby: white on white.
TEST(RubyRun, HasTheColourThatItsWholeBaseIsDrawnIn) {
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  const auto changes = With({{kQLForegroundColorAttributeName, red}});
  const auto text = Japanese(u"漢字", {0, 2}, Ruby(u"■"));
  const auto colorWithRed = [&](PLRange part) {
    Canvas canvas(40, 40);
    QLLineDrawWithAttributeOverrides(LineOf(text), canvas.context, [&](PLIndex index, PLRange*) {
      return part.contains(index) ? changes.get() : nullptr;
    });
    return canvas(20, 22);
  };
  constexpr uint32_t kBlack = 0xFF000000;
  EXPECT_EQ(colorWithRed({0, 2}), kRed);
  EXPECT_EQ(colorWithRed({0, 1}), kBlack);
  text->setAttribute({1, 1}, kQLStrikethroughStyleAttributeName, PLNumber::Make(1));  // two runs
  EXPECT_EQ(colorWithRed({1, 1}), kBlack);
}

TEST(RubyRun, StandsEquallyHighOverBasesInFallbackFonts) {
  const auto cjk = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 20, nullptr));
  const std::pair<TPLRef<QLFont>, const char16_t*> cases[] = {{DejaVuSans(20), u"1人友達"}, {cjk, u"abəə"}};
  for (const auto& [font, bases] : cases) {
    const auto text = PLMake<PLMutableAttributedString>(PLString::Make(bases), InFont(font));
    text->setAttribute({0, 2}, kQLRubyAnnotationAttributeName, Ruby(u"ひとり"));
    text->setAttribute({2, 2}, kQLRubyAnnotationAttributeName, Ruby(u"ともだち"));
    const auto line = LineOf(text);
    EXPECT_GT(line->object.RunCount(), 1);
    EXPECT_NEAR(line->object.RunAt(0).GetAscent(), line->object.LastRun()->GetAscent(), 1e-6);
  }
}

TEST(RubyRun, GoesToTheNextLineAsAWhole) {
  const struct {
    const char16_t *text, *ruby;
    double width;
    PLIndex count;
    const char* why;
  } cases[] = {{u"のの漢字の", u"あ", 70, 2, "half of the base fits"},
               {u"のの漢字の", u"あ", 80, 4, "all fits"},
               {u"のの漢字の", u"ああああああ", 85, 2, "the base fits, but not its ruby"},
               {u"のの漢字の", u"あああああ", 70, 2, "overhang leaves the width as it is"},
               {u"のの漢字。", u"あ", 80, 2, "the full stop can't begin a line"},
               {u"のの 字の", u"あ", 50, 2, "the base begins with a space"}};
  for (const auto& c : cases) {
    const auto typesetter =
        PLAdopt(QLTypesetterCreateWithAttributedString(Japanese(c.text, {2, 2}, Ruby(c.ruby))));
    EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, c.width), c.count) << c.why;
    EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 2, 10), 1) << c.why;
    EXPECT_EQ(RubyOf(PLAdopt(QLTypesetterCreateLine(typesetter, {0, 3})), 1), nullptr);
  }
}

TEST(RubyRun, TakesRoomAboveItsLineInAFrame) {
  const auto pitch = [](const QLRubyAnnotation* ruby) {
    const auto frame = FrameOf(Japanese(u"のの漢字", {2, 2}, ruby), DRSize{45, 200});
    return frame->object.LineOrigins().at(0).y - frame->object.LineOrigins().at(1).y;
  };
  EXPECT_EQ(pitch(nullptr), 29);
  EXPECT_EQ(pitch(Ruby(u"あ")), 34) << "ruby and word touch, and need little of the room above the line";
}

TEST(RubyRun, StaysOrGoesWithItsBaseInTruncatedLines) {
  const auto line = LineOf(Japanese(u"のの漢字ののの", {2, 2}, Ruby(u"ああああああ")));
  for (const auto type :
       {QLLineTruncationType::Start, QLLineTruncationType::Middle, QLLineTruncationType::End}) {
    for (double width = 20; width < 150; width += 5) {
      const auto cut = PLAdopt(QLLineCreateTruncatedLineWithTokenHandler(line, width, type, {}));
      ASSERT_TRUE(cut);
      EXPECT_LE(cut->object.Width(), width + 1e-3);
      for (PLIndex i = 0; i < cut->object.RunCount(); ++i) {
        const bool isBase =
            QLRunGetStringRange(RunOf(cut, i)) == PLRange{2, 2} && QLRunGetGlyphCount(RunOf(cut, i)) == 2;
        EXPECT_EQ(RubyOf(cut, i) != nullptr, isBase) << width;
      }
    }
  }
}

TEST(RubyRun, StaysOverTheMiddleOfItsBaseInJustifiedLines) {
  const auto line = LineOf(Japanese(u"の漢字の", {1, 2}, Ruby(u"ああ", Before, Alignment::Center)));
  const auto wide = PLAdopt(QLLineCreateJustifiedLine(line, 1, 140));
  ASSERT_TRUE(wide);
  const auto base = PlacesOf(wide), ruby = PlacesOf(RubyOf(wide, 1));
  EXPECT_NEAR((ruby[0] + ruby[1] + 10) / 2, (base[1] + base[2] + 20) / 2, 0.01);
  EXPECT_THAT(PlacesOf(RubyOf(line, 1)), ElementsAre(30, 40));
}

// Two digits side by side are broader than they are tall, which is across the line.
TEST(TateChuYoko, TurnsDigitsThatFitTheColumn) {
  const auto lineOf = [](std::u16string_view characters, const QLRubyAnnotation* ruby = nullptr) {
    const PLRange digits{1, PLIndex(characters.size()) - 1};
    const auto text = Japanese(characters, digits, ruby);
    text->setAttribute(digits, kQLHorizontalInVerticalFormsAttributeName, PLNumber::Make(2));
    return VerticalLineOf(text);
  };
  const auto line = lineOf(u"\u300088");
  EXPECT_NEAR(line->object.Width(), 40, 1e-6);
  const DRRect ink = QLRunGetImageBounds(RunOf(line, 1), nullptr, {});
  EXPECT_GT(ink.size.height, ink.size.width);
  EXPECT_NEAR(ink.origin.x + ink.size.width / 2, 30, 1);
  EXPECT_NEAR(ink.origin.y + ink.size.height / 2, 0, 1);
  ExpectInkAsItsBounds(line);
  ExpectInkAsItsBounds(lineOf(u"\u300088", Ruby(u"あ")));

  auto raised = Japanese(u"\u300088");
  raised->setAttribute({1, 2}, kQLHorizontalInVerticalFormsAttributeName, PLNumber::Make(2));
  raised->setAttribute({1, 2}, kQLBaselineOffsetAttributeName, PLNumber::Make(6));
  const auto raisedLine = VerticalLineOf(raised);
  const DRRect besides = QLRunGetImageBounds(RunOf(raisedLine, 1), nullptr, {});
  EXPECT_NEAR(besides.origin.x, ink.origin.x, 1e-6);
  EXPECT_NEAR(besides.origin.y, ink.origin.y + 6, 1e-6) << "across the column";
  ExpectInkAsItsBounds(raisedLine);

  const auto text = Japanese(u"字88字");
  text->setAttribute({1, 2}, kQLHorizontalInVerticalFormsAttributeName, PLNumber::Make(2));
  const auto byAttribute = PLMake<PLMutableAttributedString>(*text);
  byAttribute->setAttribute({0, 4}, kQLVerticalFormsAttributeName, kPLBooleanTrue);
  const DRRect same = QLRunGetImageBounds(RunOf(LineOf(byAttribute), 1), nullptr, {});
  EXPECT_NEAR(same.size.height, ink.size.height, 1e-6);
  EXPECT_NEAR(same.origin.x, ink.origin.x, 0.5);
  EXPECT_NEAR(same.origin.y, ink.origin.y, 0.5);

  const auto wide = PLAdopt(QLLineCreateJustifiedLine(VerticalLineOf(text), 1, 160));
  const DRRect justified = QLRunGetImageBounds(RunOf(wide, 1), nullptr, {});
  EXPECT_NEAR(justified.size.height, ink.size.height, 1e-6);
  EXPECT_NEAR(justified.origin.y, ink.origin.y, 1e-6);

  const DRRect many = QLRunGetImageBounds(RunOf(lineOf(u"\u30008888"), 1), nullptr, {});
  EXPECT_GT(many.size.width, 35);
}

// Ruby may reach over the next character, but not when that goes to the next line. A base that is wider than
// its line is cut as plain text.
TEST(RubyRun, FitsIntoItsLine) {
  const struct {
    const char16_t* text;
    PLRange base;
    const char16_t* ruby;
    double width;
    std::vector<PLIndex> lengths;
  } cases[] = {{u"ああああ志いいい", {4, 1}, u"こころざし", 120, {4, 4}},
               {u"ああああ志いいい", {4, 1}, u"こころざし", 126, {5, 3}},
               {u"ああああ志 いいい", {4, 1}, u"こころざし", 120, {4, 5}},
               {u"いろはにほへとち", {0, 8}, u"あ", 65, {3, 3, 2}}};
  for (const auto& [text, base, ruby, width, lengths] : cases) {
    const auto frame = FrameOf(Japanese(text, base, Ruby(ruby)), DRSize{width, 500});
    std::vector<PLIndex> found;
    for (size_t i = 0; i < frame->object.LineOrigins().size(); ++i)
      found.push_back(frame->object.GetLineAtIndex(PLIndex(i))->object.StringRange().length);
    EXPECT_EQ(found, lengths) << width;
  }
}

TEST(RubyRun, IsCutInAPathThatIsNowhereAsWideAsItsBase) {
  const auto text = Japanese(u"いろはにほへとち", {0, 8}, Ruby(u"あ"));
  const auto attributes = With({{kQLFrameForceNonRectPathAttributeName, kPLBooleanTrue}});
  EXPECT_EQ(FrameOf(text, DRSize{65, 500}, attributes)->object.VisibleStringRange().length, 8);
}

}  // namespace
