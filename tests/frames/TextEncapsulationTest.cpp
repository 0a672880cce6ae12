#include <gmock/gmock.h>

#include "platform/bedrock/KXArchive.h"
#include "platform/bedrock/KXTextEncapsulation.h"
#include "support/Documents.h"
#include "support/SpecialRuns.h"
#include "text/TextEncapsulationData.h"

namespace {

TPLRef<PLMutableAttributedString> OnPlatter(std::u16string_view characters, PLRange range, PLTypeRef value) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans"), 20, nullptr));
  const auto text = PLMake<PLMutableAttributedString>(PLString::Make(characters), InFont(font));
  text->setAttribute(
      range,
      PLCast<PLDictionary>(value) ? kQLTextEncapsulationAttributeName : KXTextEncapsulationAttributeName,
      value);
  return text;
}

DRRect PlatterOf(const QLLine* line, PLIndex run) {
  const auto path = PLAdopt(QLRunCopyEncapsulationPath(RunOf(line, run)));
  return path ? path->bounds() : DRRectNull;
}

TEST(TextEncapsulation, ReadsDictionariesAndObjects) {
  const auto font = DejaVuSans(20);
  const TextEncapsulationData odd(With({{kQLTextEncapsulationTraitShape, PLNumber::Make(3)},
                                        {kQLTextEncapsulationTraitStyle, kPLBooleanTrue},
                                        {kQLTextEncapsulationTraitScale, PLNumber::Make(0)},
                                        {kQLTextEncapsulationTraitEnclosureColor, PLSTR("#f00")}}),
                                  font);
  EXPECT_EQ(odd.shape, kQLTextEncapsulationShapeRoundedRectangle);
  EXPECT_FALSE(odd.IsFilled());
  EXPECT_EQ(odd.enclosureColor, nullptr);
  EXPECT_NEAR(odd.GetPlatterHeight(), 13.32, 1e-9);
  for (const auto& [weight, weightClass] : {std::pair(0.3, 600), {0.35, 650}, {-1, 0}, {0.7, 1000}})
    EXPECT_EQ(TextEncapsulationData::GetClassOfWeight(weight), weightClass);

  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  const auto object = PLAdopt(KXTextEncapsulationCreate({.shape = 1, .lineWeight = 3, .color = red}));
  const std::string_view allowed[] = {"KXTextEncapsulation", "KXColor"};
  const auto read = KXUnarchive(KXArchive(PLSTR("root"), object)->bytes(), PLSTR("root"), allowed);
  const TextEncapsulationData data(read, font);
  EXPECT_EQ(data.shape, kQLTextEncapsulationShapeRectangle);
  EXPECT_NEAR(data.GetPlatterHeight(), 20 * (0.666 + 0.43 * (1.102 - 0.666)), 1e-9);
  EXPECT_EQ(data.GetOutlineWidth(), 3);
  EXPECT_TRUE(PLEqual(data.enclosureColor, red));
}

TEST(TextEncapsulation, RunsShareOnePlatterAndOneSize) {
  const auto line = LineOf(
      OnPlatter(u"xA字Bx", {1, 3}, PLAdopt(KXTextEncapsulationCreate({.style = 1, .minimumWidth = 80}))));
  ASSERT_EQ(line->object.RunCount(), 5);
  for (PLIndex i = 1; i <= 3; ++i) {
    EXPECT_NEAR(line->object.RunAt(i).Font().GetSize(), 20 * (0.4997 + 0.43 * (0.8229 - 0.4997)), 1e-3);
    EXPECT_EQ(DRRectIsNull(PlatterOf(line, i)), i != 1);
  }
  const double x = line->object.RunAt(0).Width();
  EXPECT_NEAR(PlatterOf(line, 1).origin.x, x, 1e-6);
  EXPECT_NEAR(PlatterOf(line, 1).size.width, 80, 1e-6);
  EXPECT_NEAR(line->object.Width(), 80 + 2 * x, 1e-6);
  EXPECT_GT(line->object.RunAt(2).attributes.BaselineOffset(), 2);

  // Also where a run has nothing but white space.
  const auto spaced = OnPlatter(u"A B", {0, 3}, With({}));
  const double ascent = LineOf(spaced)->object.Ascent();
  spaced->setAttribute({1, 1}, kQLForegroundColorAttributeName, PLAdopt(DRColorCreateSRGB(1, 0, 0, 1)));
  EXPECT_EQ(LineOf(spaced)->object.Ascent(), ascent);
}

// What hangs over the margin is measured before the platter has its place.
TEST(TextEncapsulation, MayBeginALineWithABracket) {
  const auto text = OnPlatter(u"「漢」", {0, 3}, With({}));
  const auto style = PLAdopt(const_cast<QLParagraphStyle*>(QLParagraphStyleCreate(nullptr, 0)));
  QLParagraphStyleSetCompositionLanguage(style, QLCompositionLanguage::Japanese);
  text->setAttribute({0, 3}, kQLParagraphStyleAttributeName, style);
  EXPECT_FALSE(DRRectIsNull(PlatterOf(LineOf(text), 0)));
}

TEST(TextEncapsulation, KeepsItsPlatterInLinesThatAreMadeOfOthers) {
  const auto text =
      OnPlatter(u"x AB CD x x x x", {2, 5}, With({{kQLTextEncapsulationTraitStyle, PLNumber::Make(1)}}));
  const auto line = LineOf(text);
  const double width = line->object.Width();
  for (const auto made :
       {QLLineCreateTruncatedLineWithTokenHandler(line, width - 20, QLLineTruncationType::End, {}),
        QLLineCreateJustifiedLine(line, 1, width + 50), QLLineCreateFromLineWithOffset(line, 0, 9, 0),
        QLLineCreateFromLineWithOffset(line, 0, 4, 0)}) {
    const auto other = PLAdopt(made);
    ASSERT_TRUE(other);
    EXPECT_NEAR(PlatterOf(other, 1).size.width, other->object.RunAt(1).Width(), 1e-6);
    EXPECT_NEAR(other->object.RunAt(1).InitialAdvance().width, line->object.RunAt(1).InitialAdvance().width,
                1e-6);
  }
  // The pads count where lines break.
  const double end = line->object.GetWidthOfRuns(2);
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, end + 0.1), 8);
  EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, end - 0.1), 5);
}

// Selected text is drawn in another colour. Where that is a part of the text, the platter keeps its own.
TEST(TextEncapsulation, HasTheColorInWhichAllOfItsTextIsDrawn) {
  const auto text = OnPlatter(u"ab", {0, 2}, PLAdopt(KXTextEncapsulationCreate({.lineWeight = 4})));
  text->setAttribute({0, 2}, kQLForegroundColorAttributeName, PLAdopt(DRColorCreateSRGB(0, 0, 1, 1)));
  const auto line = LineOf(text);
  const auto selected = With({{kQLForegroundColorAttributeName, PLAdopt(DRColorCreateSRGB(1, 0, 0, 1))}});
  for (const auto& [count, expected] : {std::pair(2, kRed), {1, kBlue}}) {
    const Canvas canvas(60, 30);
    DRContextSetTextPosition(canvas.context, 0, 5);
    QLLineDrawWithAttributeOverrides(line, canvas.context, [&](PLIndex index, PLRange*) {
      return index < count ? selected.get() : nullptr;
    });
    EXPECT_EQ(canvas(2, 12), expected) << count;
  }
}

// Two full blocks are a hole in a platter of their colour, through which the page shows.
TEST(TextEncapsulation, CutsGlyphsOutOfAPlatterOfTheirColor) {
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1)), blue = PLAdopt(DRColorCreateSRGB(0, 0, 1, 1));
  for (const auto& [color, expected] : {std::pair(red, kGreen), {blue, kBlue}}) {
    const auto text =
        OnPlatter(u"\u2588\u2588", {0, 2},
                  PLAdopt(KXTextEncapsulationCreate({.style = 1, .minimumWidth = 60, .color = red})));
    text->setAttribute({0, 2}, kQLForegroundColorAttributeName, color);
    Canvas canvas(60, 30);
    canvas.fill(kGreen, {{0, 0}, {60, 30}});
    DRContextSetTextPosition(canvas.context, 0, 5);
    QLLineDraw(LineOf(text), canvas.context);
    EXPECT_EQ(canvas(5, 12), kRed);
    EXPECT_EQ(canvas(25, 12), expected);
    EXPECT_EQ(DRContextGetTextPosition(canvas.context).x, 60);

    const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 60, 30));
    DRContextSetTextPosition(document, 0, 5);
    QLLineDraw(LineOf(text), document);
    ASSERT_TRUE(DRPDFContextClose(document));
    EXPECT_EQ(TextOfDocument(PathOfDocument()), "\u2588\u2588");
    EXPECT_EQ(InkOfDocument(PathOfDocument())[17 * 60 + 25] < 5, color == red);
  }
  ExpectInkAsItsBounds(LineOf(OnPlatter(u"xAB", {1, 2}, With({}))));
}

// Ideographs in a column stand on both sides of its middle, and Arabic fonts have no capitals.
TEST(TextEncapsulation, CentresPlatterAndText) {
  const auto middleOf = [](DRRect rect) { return rect.origin.y + rect.size.height / 2; };
  const auto column = VerticalLineOf(OnPlatter(u"漢H漢", {0, 3}, With({})));
  ASSERT_EQ(column->object.RunCount(), 3);
  EXPECT_NEAR(middleOf(PlatterOf(column, 0)), 0, 1e-6);
  for (PLIndex run : {1, 2})  // the first one draws the platter
    EXPECT_NEAR(middleOf(QLRunGetImageBounds(RunOf(column, run), nullptr, {0, 1})), 0, 1);

  const auto arabic = OnPlatter(u"م", {0, 1}, With({}));
  arabic->setAttribute({0, 1}, kQLFontAttributeName,
                       PLAdopt(QLFontCreateWithName(PLSTR("NotoNaskhArabic-Regular"), 20, nullptr)));
  EXPECT_NEAR(middleOf(PlatterOf(LineOf(arabic), 0)), 7, 1e-6);
}

// Which has no platter.
TEST(TextEncapsulation, LeavesTextWithRubyAsItIs) {
  const auto text = OnPlatter(u"東京", {0, 2}, With({}));
  text->setAttribute({0, 2}, kQLRubyAnnotationAttributeName,
                     PLAdopt(QLRubyAnnotationCreateWithAttributes({}, {}, {}, PLSTR("a"), nullptr)));
  for (const bool isVertical : {false, true}) {
    const auto line = isVertical ? VerticalLineOf(text) : LineOf(text);
    EXPECT_EQ(line->object.RunAt(0).Font().GetSize(), 20);
    EXPECT_EQ(line->object.RunAt(0).attributes.BaselineOffset(), 0);
    EXPECT_EQ(line->object.Width(), 40);
  }
}

// Where a line cuts it the platter ends with a pad.
TEST(TextEncapsulation, MovesTheTabsBehindIt) {
  const auto text = OnPlatter(u"abcd \tabc def", {3, 1}, With({}));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  for (double width = 60; width < 200; width += 3) {
    const PLIndex count = QLTypesetterSuggestLineBreak(typesetter, 0, width);
    const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {0, count}));
    EXPECT_LE(line->object.Width() - QLLineGetTrailingWhitespaceWidth(line), width);
  }
}

// The letters have the same room at both ends.
TEST(TextEncapsulation, EndsWithAPadWhereItIsTruncated) {
  const auto line = LineOf(OnPlatter(u"HHHHHHHH", {0, 8}, With({})));
  const double pad = line->object.RunAt(0).InitialAdvance().width;
  const double letters = line->object.Width() - 2 * pad;
  for (const auto type : {QLLineTruncationType::Start, QLLineTruncationType::End}) {
    const double width = line->object.Width() - 0.1;
    const auto cut = PLAdopt(QLLineCreateTruncatedLineWithTokenHandler(line, width, type, {}));
    EXPECT_LE(cut->object.Width(), width);
    const TRun& run = cut->object.RunAt(type == QLLineTruncationType::Start);
    EXPECT_NEAR(run.InitialAdvance().width, pad, 1e-6);
    EXPECT_NEAR(run.Width(), 2 * pad + letters * double(run.GlyphCount()) / 8, 1e-6);
  }
}

// Where the text goes on in the direction of the name, that stands between the name and its sign.
TEST(TextEncapsulation, FitsIntoItsLineWhateverFollows) {
  const auto text = OnPlatter(u"אב @ab cd", {3, 3}, With({}));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {0, 7}));
  const double width = line->object.Width() - QLLineGetTrailingWhitespaceWidth(line);
  EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, width + 0.1), 7);
  EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, width - 0.1), 3);
}

// White space at its end is on the platter, too.
TEST(TextEncapsulation, FitsIntoItsLineWhenItIsCut) {
  for (const auto& [characters, step] :
       {std::pair(u"漢漢漢漢漢漢漢漢漢漢漢漢漢漢漢漢", 1), {u"a a a a a a a a ", 2}}) {
    const auto text = OnPlatter(characters, {0, 16}, With({}));
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
    for (double width = 60; width < 80; ++width) {
      const PLIndex count = QLTypesetterSuggestLineBreak(typesetter, 0, width);
      EXPECT_LE(PLAdopt(QLTypesetterCreateLine(typesetter, {0, count}))->object.Width(), width);
      EXPECT_GT(PLAdopt(QLTypesetterCreateLine(typesetter, {0, count + step}))->object.Width(), width);
    }
  }
}

TEST(TextEncapsulation, CutsNeitherAWordForTheSpaceBehindItNorACharacter) {
  const auto countIn = [](const std::u16string& characters, double width) {
    const auto text = OnPlatter(characters, {0, PLIndex(characters.size())}, With({}));
    return QLTypesetterSuggestLineBreak(PLAdopt(QLTypesetterCreateWithAttributedString(text)), 0, width);
  };
  const double word = LineOf(OnPlatter(u"hello", {0, 5}, With({})))->object.Width();
  EXPECT_EQ(countIn(u"hello world", word + 0.5), 6);
  EXPECT_LT(countIn(u"hello\nx", word - 0.5), 5) << "the platter ends before the line end";
  EXPECT_EQ(countIn(u"\U0001F600\U0001F600 ab", 0), 2);
}

TEST(TextEncapsulation, KeepsBothCharactersOfALineEnd) {
  const auto text = OnPlatter(u"ab\r\ncd", {0, 6}, With({}));
  EXPECT_EQ(QLTypesetterSuggestLineBreak(PLAdopt(QLTypesetterCreateWithAttributedString(text)), 0, 500), 4);
}

TEST(TextEncapsulation, DrawsNoPlatterForALineEndAlone) {
  for (const char16_t* const characters : {u"אa\r\n", u"אa\n", u"א\n\n"}) {
    const PLIndex length = PLIndex(std::u16string_view(characters).size());
    const auto text = OnPlatter(characters, {1, length - 1}, With({}));
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
    for (PLIndex start = 0, count; start < length; start += count) {
      count = QLTypesetterSuggestLineBreak(typesetter, start, 500);
      const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {start, count}));
      for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
        const bool isLetter = characters[line->object.RunAt(i).StringRange().location] == u'a';
        EXPECT_EQ(DRRectIsNull(PlatterOf(line, i)), !isLetter);
      }
    }
  }
}

TEST(TextEncapsulation, TakesNewPropertiesInNewLines) {
  const auto platter = PLAdopt(KXTextEncapsulationCreate({}));
  const auto attributes = PLDictionary::Make({{KXTextEncapsulationAttributeName, platter}});
  EXPECT_LT(LineOf(u"a", attributes)->object.Width(), 50);
  KXTextEncapsulationSetProperties(platter, {.minimumWidth = 100});
  EXPECT_NEAR(LineOf(u"a", attributes)->object.Width(), 100, 2);
}

}  // namespace
