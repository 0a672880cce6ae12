// Which characters stand upright in lines that run down the page.
#include <gtest/gtest.h>
#include <quillet/QLTypesetter.h>

#include "support/Lines.h"
#include "support/TextGlyphs.h"

namespace {

TPLRef<QLLine> LineInColumn(const char16_t* text, const PLDictionary* attributes) {
  const auto string = PLMake<PLAttributedString>(PLString::Make(text).get(), attributes);
  const auto options = PLDictionary::Make({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}});
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(string, options));
  return PLAdopt(QLTypesetterCreateLine(typesetter, {}));
}

// Each run as its length, with u for upright and s for sideways: "2s 1u".
std::string RunsOf(const char16_t* text, const PLDictionary* attributes) {
  const auto line = LineInColumn(text, attributes);
  std::string runs;
  double width = 0;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
    const TRun& run = line->object.RunAt(i);
    runs += (i ? " " : "") + std::to_string(run.StringRange().length) + (run.Font().IsVertical() ? "u" : "s");
    width += run.storageRange.Width();
  }
  EXPECT_DOUBLE_EQ(line->object.Width(), width);
  return runs;
}

TEST(VerticalForms, SplitTextIntoUprightAndSidewaysRuns) {
  std::map<char32_t, uint16_t> characters;
  for (const char32_t character : U"ab 漢字\u02C9\u20DD\uE000\U000F0000、") characters[character] = 2;
  const auto font = FontOf(FixtureFace("Upright.otf", {{Tag("cmap"), CharacterMapTable(characters)}}), 20);
  const struct {
    const char16_t* text;
    const char* runs;
    const char* why;
  } cases[] = {
      {u"ab漢字a", "2s 2u 1s", "letters and ideographs"},
      {u"漢、字", "3u", "punctuation that has a form of its own"},
      {u"ba\u20DDb", "1s 2u 1s", "a letter in a circle"},
      {u"\u02C9a", "1u 1s", "a tone mark"},
      {u"\uE000\U000F0000漢", "3s 1u", "private characters"},
      {u"漢 字 a b ", "4u 4s", "white space goes with what is before it"},
      {u" ab\n 漢", "4s 2u", "at the start of a paragraph with what is behind it"},
      {u"ab\n \n漢", "5s 1u", "but not in a blank one"},
      {u"漢\u00AD漢 \u200B漢", "6u", "so does what does not show"},
  };
  for (const auto& [text, runs, why] : cases) EXPECT_EQ(RunsOf(text, InFont(font)), runs) << why;

  const auto korean = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKkr-Regular"), 20, nullptr));
  const auto spaced = LineInColumn(u"한 국", InFont(korean)), across = LineOf(u"한 국", InFont(korean));
  EXPECT_DOUBLE_EQ(spaced->object.RunAt(0).storageRange.AdvanceWidthAt(1),
                   across->object.RunAt(0).storageRange.AdvanceWidthAt(1))
      << "a space is as long as in a horizontal line";
  EXPECT_DOUBLE_EQ(QLLineGetOffsetForStringIndex(spaced, 2, nullptr),
                   spaced->object.Width() - spaced->object.RunAt(0).storageRange.AdvanceWidthAt(2))
      << "and the next letter begins behind it";
  const auto japanese = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 20, nullptr));
  EXPECT_DOUBLE_EQ(LineInColumn(u"東京……", InFont(japanese))->object.Width(), 80)
      << "signs have the forms that go with the text around them";

  const auto chinese = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKsc-Regular"), 20, nullptr));
  EXPECT_EQ(RunsOf(u"“好”it’s", InFont(chinese)), "3u 4s") << "quotation marks, and an apostrophe";
  EXPECT_EQ(RunsOf(u"《\u182E》", InFont(NotoFont("NotoSansMongolian-Regular"))), "3s")
      << "brackets without a height go with their letters";

  const auto latin = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 20, nullptr));
  const auto spaceAlone =
      PLAdopt(QLLineCreateFromLineWithOffset(LineInColumn(u"n \u2066", InFont(latin)), 1, 1, 0));
  EXPECT_FALSE(spaceAlone->object.RunAt(0).Font().IsVertical()) << "also in a line of its own";
  const auto cut =
      PLAdopt(QLLineCreateFromLineWithOffset(LineInColumn(u"漢 \u2066", InFont(latin)), 0, 2, 0));
  EXPECT_EQ(cut->object.RunAt(0).attributes.textMatrix, cut->object.LastRun()->attributes.textMatrix)
      << "text that is shaped anew is turned once";

  const auto decided =
      PLDictionary::Make({{kQLFontAttributeName, font}, {kQLVerticalFormsAttributeName, kPLBooleanFalse}});
  EXPECT_EQ(RunsOf(u"a漢a", decided), "1s 1s 1s") << "divided only by script, for their baselines";
}

// Fonts that forgot to fill in their 'vmtx' table.
TEST(VerticalForms, PutLettersWithoutAHeightBelowEachOther) {
  for (const char16_t letter : {u'一', u'ㄅ'}) {
    const auto lengthWith = [&](const std::string& heights) {
      const auto face = FixtureFace(
          "Upright.otf", {{Tag("cmap"), CharacterMapTable({{letter, uint16_t(2)}})}, {Tag("vmtx"), heights}});
      return LineInColumn(std::u16string(2, letter).c_str(), InFont(FontOf(face, 20)))->object.Width();
    };
    EXPECT_GT(lengthWith(std::string(400, '\0')), 0);
    EXPECT_EQ(lengthWith(std::string(400, '\0')), lengthWith(""));
  }
}

}  // namespace
