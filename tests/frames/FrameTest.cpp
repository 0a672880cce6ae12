// Rectangular frames, in cells of 10 points. Lines are 8 points high above the baseline and 2 below, with a
// gap of 1.
#include <gmock/gmock.h>

#include <limits>

#include "support/Frames.h"

namespace {

using Style = QLParagraphStyleSpecifier;

const PLTypeRef kTrue = kPLBooleanTrue;

TEST(FrameTest, PlacesLinesAsTheFrameAttributesSay) {
  const auto number = [](int value) { return PLNumber::Make(value).detach(); };
  const struct {
    const char* why;
    std::u16string text;
    DRSize size;
    std::vector<PLDictionary::Pair> attributes;
    std::string lines;
  } kCases[] = {
      {"from the top", u"ab cd\nef", {30, 100}, {}, "3 at 0,92; 3 at 0,81; 2 at 0,70"},
      {"no room for the third line", u"ab cd ef", {30, 31}, {}, "3 at 0,23; 3 at 0,12"},
      {"room but for a gap", u"ab cd ef", {30, 32}, {}, "3 at 0,24; 3 at 0,13; 2 at 0,2"},
      {"descenders below the frame",
       u"ab cd ef",
       {30, 30},
       {{kQLFrameHangingDescendersAttributeName, kTrue}},
       "3 at 0,22; 3 at 0,11; 2 at 0,0"},
      {"no gap below the frame",
       u"ab cd ef",
       {30, 32},
       {{kQLFrameHangingLeadingAttributeName, kPLBooleanFalse}},
       "3 at 0,24; 3 at 0,13"},
      {"a border",
       u"ab cd",
       {34, 104},
       {{kQLFramePathWidthAttributeName, number(4)}},
       "3 at 2,94; 2 at 2,83"},
      {"a border that leaves nothing", u"ab", {34, 104}, {{kQLFramePathWidthAttributeName, number(40)}}, ""},
      {"columns from the right",
       u"ab cd",
       {100, 30},
       {{kQLFrameProgressionAttributeName, number(kQLFrameProgressionRightToLeft)}},
       "3 at 92,30; 2 at 81,30"},
      {"columns from the left",
       u"ab cd",
       {100, 30},
       {{kQLFrameProgressionAttributeName, number(kQLFrameProgressionLeftToRight)}},
       "3 at 2,30; 2 at 13,30"},
      {"the last line takes the rest of its paragraph",
       u"ab cd ef\nab cd",
       {200, 100},
       {{kQLFrameMaximumNumberOfLinesAttributeName, number(1)}},
       "9 at 0,92; 5 at 0,81"},
  };
  for (const auto& [why, text, size, attributes, lines] : kCases) {
    const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(Cells(text)));
    const auto frame = PLAdopt(
        QLFramesetterCreateFrame(framesetter, {}, RectPath({{7, 9}, size}), PLDictionary::Make(attributes)));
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
    const auto frame = FrameOf(Cells(text, {{kQLParagraphStyleAttributeName, style.get()}}), {60, 100});
    EXPECT_EQ(LinesOf(frame), lines) << why;
  }
}

}  // namespace
