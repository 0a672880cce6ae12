// What a paragraph style makes of the height of a line.
#include <gmock/gmock.h>
#include <quillet/QLRubyAnnotation.h>
#include <quillet/QLSystemFont.h>

#include "frames/LineHeights.h"
#include "platform/plinth/PLLocale.h"
#include "support/Frames.h"
#include "text/StringAttributes.h"

namespace {

using Style = QLParagraphStyleSpecifier;
using testing::ElementsAre;

std::vector<double> Values(const LineHeights& heights) {
  return {heights.ascent,      heights.descent,    heights.leading,
          heights.spaceBefore, heights.spaceAfter, heights.fitDescent};
}

TEST(LineHeightsTest, FollowTheParagraphStyle) {
  const struct {
    const char* why;
    std::vector<StyleSetting> style;
    LinePlace place;
    LineHeights line;
    std::vector<double> expected;
  } kCases[] = {
      {"nothing to change", {}, {}, {10, 4, 1, 0, 0, 4}, {10, 4, 1, 0, 0, 4}},
      {"twice as high", {{Style::LineHeightMultiple, 2}}, {}, {10, 4, 0, 0, 0, 4}, {24, 4, 0, 0, 0, 4}},
      {"not higher than 10", {{Style::MaximumLineHeight, 10}}, {}, {10, 4, 0, 0, 0, 4}, {8, 2, 0, 0, 0, 2}},
      {"at least 20 high", {{Style::MinimumLineHeight, 20}}, {}, {10, 4, 0, 0, 0, 4}, {13, 7, 0, 0, 0, 7}},
      {"the minimum wins",
       {{Style::MinimumLineHeight, 20}, {Style::MaximumLineHeight, 10}},
       {},
       {10, 4, 0, 0, 0, 4},
       {13, 7, 0, 0, 0, 7}},
      {"whole points, above first",
       {{Style::MaximumLineHeight, 11}},
       {.integerMetrics = true},
       {9.5, 4.2, -0.4, 0, 0, 4.2},
       {8, 3, -0.4, 0, 0, 3}},
      {"descenders are as long as they are",
       {},
       {.integerMetrics = true},
       {9.5, 4.2, 0.6, 0, 0, 4.2},
       {10, 4, 1, 0, 0, 4.2}},
      {"less room between lines",
       {{Style::LineSpacingAdjustment, -3}},
       {},
       {10, 4, 1, 0, 0, 4},
       {10, 4, -2, 0, 0, 4}},
      {"but not too little",
       {{Style::LineSpacingAdjustment, -3}, {Style::MinimumLineSpacing, 0.5}},
       {},
       {10, 4, 1, 0, 0, 4},
       {10, 4, 0.5, 0, 0, 4}},
      {"nor too much", {{Style::MaximumLineSpacing, 0.5}}, {}, {10, 4, 1, 0, 0, 4}, {10, 4, 0.5, 0, 0, 4}},
      {"a paragraph of one line",
       {{Style::ParagraphSpacingBefore, 5}, {Style::ParagraphSpacing, 6}},
       {.startsParagraph = true, .endsParagraph = true},
       {10, 4, 0, 0, 0, 4},
       {10, 4, 0, 5, 6, 4}},
      {"at the top of a frame",
       {{Style::ParagraphSpacingBefore, 5}},
       {.isFirstLine = true, .startsParagraph = true},
       {10, 4, 0, 0, 0, 4},
       {10, 4, 0, 0, 0, 4}},
  };
  for (const auto& [why, settings, place, line, expected] : kCases) {
    const auto style = TPLBase_NEW<QLParagraphStyle>();
    for (const StyleSetting& setting : settings) Set(*style, setting);
    const auto dictionary = PLDictionary::Make({{kQLParagraphStyleAttributeName, style.get()}});
    const TAttributes attributes(dictionary, nullptr, {}, false);
    LineHeights heights = line;
    ApplyParagraphStyleSettings(&attributes, place, {line.ascent, line.descent}, heights, nullptr);
    EXPECT_THAT(Values(heights), testing::Pointwise(testing::DoubleNear(1e-9), expected)) << why;
  }
}

TEST(LineHeightsTest, GoToTheLineItself) {
  const auto style = TPLBase_NEW<QLParagraphStyle>();
  Set(*style, {Style::MinimumLineHeight, 20});
  for (const double alignment : {0, 3}) {
    Set(*style, {Style::Alignment, alignment});
    const auto frame = FrameOf(Cells(u"ab cd", {{kQLParagraphStyleAttributeName, style.get()}}), {35, 100});
    const TLine& line = frame->object.GetLineAtIndex(0)->object;
    EXPECT_THAT((std::vector{line.Ascent(), line.Descent()}), ElementsAre(13, 7));
  }
}

// The tallest font counts, raised or lowered with its text.
TEST(LineHeightsTest, CountAllFontsOfTheLine) {
  const auto text = Cells(u"abc");
  text->setAttribute({1, 1}, kQLFontAttributeName, CellFont(20));
  text->setAttribute({2, 1}, kQLBaselineOffsetAttributeName, PLNumber::Make(-7.0));
  EXPECT_EQ(LinesOf(FrameOf(text, {100, 100})), "3 at 0,84");
  EXPECT_EQ(LinesOf(FrameOf(text, {100, 24})), "");
  EXPECT_EQ(LinesOf(FrameOf(text, {100, 26})), "3 at 0,10");
  const auto raised = Cells(u"abc\nd");
  raised->setAttribute({1, 1}, kQLBaselineOffsetAttributeName, PLNumber::Make(7.0));
  EXPECT_EQ(LinesOf(FrameOf(raised, {100, 100})), "4 at 0,85; 1 at 0,74");
}

// Whatever else the middle line holds, the letters of all three stand equally far apart.
TEST(LineHeightsTest, StayEvenWhenTheyAreFixed) {
  const auto style = TPLBase_NEW<QLParagraphStyle>();
  Set(*style, {Style::MinimumLineHeight, 20});
  Set(*style, {Style::MaximumLineHeight, 20});
  const auto ruby = PLAdopt(QLRubyAnnotationCreateWithAttributes(
      QLRubyAlignment::Auto, QLRubyOverhang::Auto, QLRubyPosition::Before, PLSTR("c"), nullptr));
  const auto nine = PLNumber::Make(9);
  const struct {
    const char* what;
    const PLString* attribute;
    PLTypeRef value;
    std::u16string text = u"a\nb\na";
  } kCases[] = {{"ruby", kQLRubyAnnotationAttributeName, ruby.get()},
                {"raised text", kQLBaselineOffsetAttributeName, nine.get()},
                {"a fallback font", kQLLanguageAttributeName, PLSTR("ja"), u"a\n漢\na"}};
  for (const auto& [what, attribute, value, letters] : kCases) {
    const auto text = Cells(letters, {{kQLParagraphStyleAttributeName, style.get()}});
    text->setAttribute({2, 1}, attribute, value);
    EXPECT_EQ(LinesOf(FrameOf(text, {100, 100})), "2 at 0,87; 2 at 0,66; 1 at 0,45") << what;
  }
}

// What comes from another font, with more room above and below its letters.
TEST(LineHeightsTest, DoNotGrowBySignsThatFit) {
  const struct {
    const char* what;
    char16_t character;
    bool fits;
  } kCases[] = {{"a space", u'\u2009', true},
                {"a space that can't end a line", u'\u202F', true},
                {"unseen", u'\u2060', true},
                {"unseen, of another script", u'\u180B', true},
                {"a sign", u'✓', true},
                {"a letter beside those of the font", u'ħ', true},
                {"a letter with an accent that reaches out", u'Ấ', false},
                {"another script", u'ก', false}};
  for (const auto& [what, character, fits] : kCases) {
    const auto frame = FrameOf(Cells(std::u16string(u"a") + character + u"b\nc"), {100, 100});
    EXPECT_EQ(LinesOf(frame) == "4 at 0,92; 1 at 0,81", fits) << what << ": " << LinesOf(frame);
  }
}

// All of a paragraph that comes from one fallback font.
TEST(LineHeightsTest, GrowAlikeWhereOneLetterDoesNotFit) {
  const auto frame = FrameOf(Cells(u"aħ aẤ aħ"), {35, 100});
  EXPECT_EQ(LinesOf(frame), "3 at 0,89; 3 at 0,74; 2 at 0,59");
}

TEST(LineHeightsTest, GrowAloneWhereASignDoesNotFit) {
  const auto frame = FrameOf(Cells(u"✓\n✓\n✓⏱"), {100, 100});
  const auto& origins = frame->object.LineOrigins();
  EXPECT_EQ(origins[0].y - origins[1].y, 11);
  EXPECT_GT(origins[1].y - origins[2].y, 11);
}

// A few ideographs among Latin words take no more room than these, unless they belong to the user's language.
// Where a text has more of them, all do.
TEST(LineHeightsTest, SuitTheScriptOfATextInTheInterface) {
  for (const PLString* language : {(const PLString*)nullptr, PLSTR("ja"), PLSTR("zh-Hans")}) {
    const auto font = PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 17, language));
    const auto distancesIn = [&](std::u16string_view text) {
      const auto frame = FrameOf(Cells(text, {{kQLFontAttributeName, font.get()}}), {200, 150});
      const auto& origins = frame->object.LineOrigins();
      std::vector<double> distances;
      for (size_t i = 1; i < origins.size(); ++i) distances.push_back(origins[i - 1].y - origins[i].y);
      return distances;
    };
    const std::u16string_view few = u"aaa aaa 日\naaa aaa 日";
    const double low = distancesIn(u"a\na")[0], high = distancesIn(u"日\n日")[0];
    EXPECT_LT(low, high);
    EXPECT_THAT(distancesIn(few), ElementsAre(low));
    EXPECT_THAT(distancesIn(u"日\naaa 日\n日"), ElementsAre(high, high));
    PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("ja")}));
    EXPECT_THAT(distancesIn(few), ElementsAre(high));
    PLLocaleSetPreferredLanguages(nullptr);
  }
}

// Where a font of the user interface was asked for, the lines are as high as that font has them.
TEST(LineHeightsTest, CountTheFontsThatWereAskedFor) {
  const auto descriptor =
      TPLBase_NEW<QLFontDescriptor>(CellFont()->object.GetBaseFont(), uint32_t(kDescriptorSystemUI));
  const auto font = TPLBase_NEW<QLFont>(descriptor.get(), 10.0, nullptr, nullptr);
  const auto text = Cells(u"ab", {{kQLFontAttributeName, font.get()}});
  text->setAttribute({1, 1}, kKXOriginalFontAttributeName, CellFont(20));
  EXPECT_EQ(LinesOf(FrameOf(text, {100, 100})), "2 at 0,84");
}

}  // namespace
