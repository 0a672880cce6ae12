#include <gmock/gmock.h>

#include "support/SpecialRuns.h"

namespace {

using testing::ElementsAre;

struct Picture {
  double width, ascent = 30, descent = 5;
};

TPLRef<const QLRunDelegate> DelegateFor(const Picture& picture) {
  QLRunDelegateCallbacks callbacks;
  callbacks.getAscent = [](void* of) { return static_cast<Picture*>(of)->ascent; };
  callbacks.getDescent = [](void* of) { return static_cast<Picture*>(of)->descent; };
  callbacks.getWidth = [](void* of) { return static_cast<Picture*>(of)->width; };
  return PLAdopt(QLRunDelegateCreate(&callbacks, const_cast<Picture*>(&picture)));
}

TEST(DelegateRun, GivesEachGlyphTheWidthAndTheLineItsHeights) {
  const Picture picture{25};
  for (const auto& [characters, places] : {std::pair(u"a\uFFFCb", std::vector<double>{0, 10, 35}),
                                           {u"a\u2060b", {0, 10, 35}},  // which is invisible by itself
                                           {u"axyb", {0, 10, 35, 60}},
                                           {u"a\u4E00\u05D0b", {0, 10, 35, 60}}}) {
    const auto text = Cells(characters);
    text->setAttribute({1, text->length() - 2}, kQLRunDelegateAttributeName, DelegateFor(picture));
    const auto line = LineOf(text);
    EXPECT_EQ(PlacesOf(line), places);
    EXPECT_EQ(line->object.Width(), places.back() + 10);
    EXPECT_EQ(line->object.Ascent(), 30);
    EXPECT_EQ(line->object.Descent(), 5);
  }
}

TEST(DelegateRun, IsOneForEachOfTwoEqualPictures) {
  const Picture picture{25};
  const auto withPictures = [&] {
    auto text = Cells(u"a\uFFFC\uFFFCb");
    for (const PLIndex place : {1, 2})
      text->setAttribute({place, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
    return text;
  };
  EXPECT_EQ(LineOf(withPictures())->object.RunCount(), 4);
  EXPECT_TRUE(PLEqual(withPictures(), withPictures()));
  EXPECT_TRUE(PLEqual(LineOf(withPictures()), LineOf(withPictures())));
}

TEST(DelegateRun, HasNoWhiteSpaceAtItsEndInLooseText) {
  const Picture picture{25};
  const auto text = Cells(u"a\uFFFC", {{kQLTrackingAttributeName, PLNumber::Make(3.0)}});
  text->setAttribute({1, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
  EXPECT_EQ(QLLineGetTrailingWhitespaceWidth(LineOf(text)), 0);
}

TEST(DelegateRun, TakesNothingOfTheLetterBeforeItWithoutAWidth) {
  const Picture anchor{0};
  const auto text = Cells(u"\u05D0\u05D1\uFFFC");
  text->setAttribute({2, 1}, kQLRunDelegateAttributeName, DelegateFor(anchor));
  EXPECT_EQ(QLLineGetOffsetForStringIndex(LineOf(text), 2, nullptr), 0);
}

TEST(DelegateRun, GoesToTheNextColumnWhereAnObstacleLeavesNoRoom) {
  const Picture picture{60};
  const auto text = Cells(u"ab \uFFFC cd");
  text->setAttribute({3, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
  const auto obstacle = With({{kQLFramePathClippingPathAttributeName, RectPath({{50, 0}, {50, 85}})}});
  const auto frame = FrameOf(text, RectPath({{0, 0}, {80, 100}}), obstacle);
  EXPECT_EQ(QLFrameGetVisibleStringRange(frame).length, 3);

  // But not where the indent of its paragraph leaves too little room, as it would there, too.
  const auto indented = Cells(u"ab\n\uFFFC\ncd");
  const auto style = PLMake<QLParagraphStyle>();
  Set(*style, {QLParagraphStyleSpecifier::FirstLineHeadIndent, 25});
  indented->setAttribute({3, 2}, kQLParagraphStyleAttributeName, style);
  indented->setAttribute({3, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
  const auto below = With({{kQLFramePathClippingPathAttributeName, RectPath({{50, 0}, {50, 10}})}});
  EXPECT_EQ(QLFrameGetVisibleStringRange(FrameOf(indented, RectPath({{0, 0}, {80, 100}}), below)).length, 7);
}

TEST(DelegateRun, HangsOverNoMargin) {
  const Picture picture{60};
  const auto text = Cells(u"a\uFFFC");
  text->setAttribute({1, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
  const uint64_t options = kQLLineBoundsOpticalEdges;
  EXPECT_EQ(LineOf(text)->object.GetRightHangersGlyphCountAndWidth(&options), std::pair(PLIndex(0), 0.0));
}

TEST(DelegateRun, BreaksLinesByItsWidthWhateverThatIs) {
  const struct {
    Picture picture;
    std::vector<PLIndex> lengths;
  } cases[] = {{{25}, {5, 2}}, {{26}, {3, 2, 2}},         {{500}, {3, 2, 2}},        {{0}, {5, 2}},
               {{-15}, {7}},   {{NAN, NAN, NAN}, {5, 2}}, {{INFINITY, 0, 0}, {5, 2}}};
  for (const auto& [picture, lengths] : cases) {
    for (const auto* characters : {u"aa \uFFFC bb", u"aa x bb"}) {
      const auto text = Cells(characters);
      text->setAttribute({3, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
      const auto frame = FrameOf(text, DRSize{55, 200});
      std::vector<PLIndex> found;
      for (size_t i = 0; i < frame->object.LineOrigins().size(); ++i) {
        found.push_back(frame->object.GetLineAtIndex(PLIndex(i))->object.StringRange().length);
        EXPECT_TRUE(std::isfinite(frame->object.LineOrigins()[i].y));
      }
      EXPECT_EQ(found, lengths) << picture.width;
    }
  }
}

// A spring that reaches to 70, and that had no width when it was made.
TEST(DelegateRun, TakesItsWidthFromItsPlaceInTheLine) {
  QLRunDelegateCallbacks callbacks;
  callbacks.version = 2;
  callbacks.getWidthAt = [](void*, double position) { return position > 0 ? 70 - position : 0; };
  const auto text = PLMake<PLMutableAttributedString>(PLSTR("aXb"), InFont(DejaVuSans(20)));
  text->setAttribute({1, 1}, kQLRunDelegateAttributeName, PLAdopt(QLRunDelegateCreate(&callbacks, nullptr)));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  EXPECT_EQ(PlacesOf(PLAdopt(QLTypesetterCreateLineWithOffset(typesetter, {}, 20)))[2], 50);
  EXPECT_EQ(QLTypesetterSuggestClusterBreak(typesetter, 0, 75), 2);

  const auto line = LineOf(text);
  ExpectInkAsItsBounds(line);  // what follows is drawn in its place
  EXPECT_LT(InkOf(PLAdopt(QLTypesetterCreateLine(typesetter, {0, 2}))).size.width, 13);  // no X
}

TEST(DelegateRun, HasItsRoomInTheMiddleOfAColumn) {
  const Picture picture{25, 8, 8};
  const auto text = PLMake<PLMutableAttributedString>(
      PLString::Make(u"字\uFFFC字"),
      InFont(PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 20, nullptr))));
  text->setAttribute({1, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
  for (const bool hasRuby : {false, true}) {
    if (hasRuby)
      text->setAttribute({1, 1}, kQLRubyAnnotationAttributeName,
                         PLAdopt(QLRubyAnnotationCreateWithAttributes({}, {}, {}, PLSTR("a"), nullptr)));
    const auto line = VerticalLineOf(text);
    DRPoint corner;
    QLRunGetPositions(RunOf(line, 1), {0, 1}, &corner);
    EXPECT_EQ(corner, (DRPoint{20, 0}));
    EXPECT_EQ(line->object.Width(), 65);
  }
}

TEST(DelegateRun, MakesALineNoTallerWhereItIsLowered) {
  const Picture picture{25, 30, 0};
  const auto text = Cells(u"a\uFFFC");
  text->setAttribute({1, 1}, kQLRunDelegateAttributeName, DelegateFor(picture));
  text->setAttribute({1, 1}, kQLBaselineOffsetAttributeName, PLNumber::Make(-10));
  EXPECT_EQ(LineOf(text)->object.Ascent(), 20);
  EXPECT_EQ(LineOf(text)->object.Descent(), 10);
}

// Only the imposed glyph asks for shaping, which then does nothing but drop the unmapped marks.
TEST(DelegateRun, CountsNoMarksThatArabicShapingDropped) {
  const QLRunDelegateCallbacks callbacks{};
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 20, nullptr));
  const auto text = PLMake<PLMutableAttributedString>(PLString::Make(u"\u0652\u064D\u0630 "), InFont(font));
  text->setAttribute({0, 4}, kQLRunDelegateAttributeName, PLAdopt(QLRunDelegateCreate(&callbacks, nullptr)));
  text->setAttribute({2, 2}, kQLAdaptiveImageProviderAttributeName, PLAdopt(QLImageProviderCreate({})));
  text->setAttribute({3, 1}, kQLImposedGlyphAttributeName, PLNumber::Make(0));
  const auto line = LineOf(text);
  EXPECT_EQ(QLLineGetGlyphCount(line), std::ssize(PlacesOf(line)));
}

TEST(MetricsDelegateRun, HandlesAGroupOnceClusterByCluster) {
  std::string calls;
  const auto delegate = PLAdopt(QLRunMetricsDelegateCreate({
      [&](PLIndex count, PLRange characters, double width, double position, double ascent, double) {
        calls += PLEncodeUTF8(PLFormat("%ld in %ld+%ld, %g at %g, %.0f:", count, characters.location,
                                       characters.length, width, position, ascent)
                                  ->view());
        return PLTypeRef(PLString::MakeASCII("context").detach());
      },
      [&](PLTypeRef, PLRange characters, QLRunRef, double* ascent, PLRange glyphs, double*, double advance) {
        calls += PLEncodeUTF8(
            PLFormat(" %ld=%ld+%ld/%g", characters.location, glyphs.location, glyphs.length, advance)
                ->view());
        if (characters.location == 3) *ascent = 40;
        return characters.location == 1 ? 3.0 : -1.0;
      },
      [&](PLTypeRef context) { calls += " " + PLEncodeUTF8(PLCast<PLString>(context)->view()); },
  }));
  const auto text = Cells(u"ax\u0301yzb");
  text->setAttribute({1, 4}, kQLRunMetricsDelegateAttributeName, delegate);
  text->setAttribute({4, 1}, kQLFontAttributeName, CellFont(20));
  const auto line = LineOf(text);
  EXPECT_EQ(calls, "3 in 1+4, 40 at 10, 16: 1=0+2/10 3=2+1/10 4=0+1/20 context");
  const auto places = PlacesOf(line);
  EXPECT_THAT(std::vector(places.begin() + 3, places.end()), ElementsAre(23, 32, 51));
  EXPECT_EQ(line->object.Width(), 61);
  EXPECT_EQ(line->object.RunAt(2).GetAscent(), 40);
  EXPECT_EQ(line->object.Ascent(), 40);
}

TEST(MetricsDelegateRun, CountsWhatItVisitsAndActsOnce) {
  PLIndex counted = 0, visited = 0;
  const auto delegate = PLAdopt(QLRunMetricsDelegateCreate({[&](PLIndex count, auto...) {
                                                              counted = count;
                                                              return nullptr;
                                                            },
                                                            [&](auto...) { return ++visited, 5.0; },
                                                            {}}));
  const auto text = PLMake<PLMutableAttributedString>(PLSTR("office"), InFont(DejaVuSans(20)));
  text->setAttribute({0, 6}, kQLRunMetricsDelegateAttributeName, delegate);
  const auto line = LineOf(text);
  EXPECT_EQ(counted, visited);
  const auto copy = PLAdopt(QLLineCreateFromLineWithOffset(line, 0, 0, 0));
  EXPECT_EQ(copy->object.Width(), line->object.Width());
}

TEST(MetricsDelegateRun, AddsSpaceInTheDirectionOfTheLineAndBreaksByIt) {
  const auto delegate = PLAdopt(QLRunMetricsDelegateCreate({{}, [](auto...) { return 5.0; }, {}}));
  const auto text = Cells(u"\u05D0\u05D1\u05D2", {{kQLRunMetricsDelegateAttributeName, delegate}});
  const auto line = LineOf(text);
  EXPECT_EQ(QLRunGetInitialAdvance(RunOf(line, 0)).width, 5);  // which hangs, like other space at the end
  EXPECT_THAT(PlacesOf(line), ElementsAre(0, 15, 30));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(
      Cells(u"abcd", {{kQLRunMetricsDelegateAttributeName, delegate}})));
  EXPECT_EQ(QLTypesetterSuggestClusterBreak(typesetter, 0, 40), 2);
  const auto whole = PLAdopt(QLTypesetterCreateLine(typesetter, {}));
  EXPECT_EQ(whole->object.Width(), 60);
  EXPECT_EQ(PLAdopt(QLLineCreateFromLineWithOffset(whole, 0, 2, 0))->object.Width(), 30) << "not twice";

  QLRunMetricsHandlers handlers;
  QLRunMetricsDelegateCopyHandlers(delegate, &handlers);
  handlers.beginClusterModificationHandler = [&](auto...) {
    QLRunMetricsDelegateSetHandlers(delegate, {});
    return nullptr;
  };
  QLRunMetricsDelegateSetHandlers(delegate, handlers);
  EXPECT_EQ(PLAdopt(QLTypesetterCreateLine(typesetter, {}))->object.Width(), 60)
      << "a round keeps its handlers";
  EXPECT_EQ(PLAdopt(QLTypesetterCreateLine(typesetter, {}))->object.Width(), 40);
}

}  // namespace
