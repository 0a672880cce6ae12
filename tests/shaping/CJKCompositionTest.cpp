// The space around Chinese and Japanese punctuation.
#include <gmock/gmock.h>
#include <plinth/PLAttributedString.h>
#include <quillet/QLParagraphStyle.h>
#include <quillet/QLTypesetter.h>

#include "core/Containers.h"
#include "faces/TInstanceFont.h"
#include "shaping/composition/CJKCompositionRules.h"
#include "support/Lines.h"

namespace {

using Rules = CJKCompositionRules;
constexpr auto kJapanese = QLCompositionLanguage::Japanese,
               kSimplified = QLCompositionLanguage::SimplifiedChinese,
               kTraditional = QLCompositionLanguage::TraditionalChinese;

TEST(CJKComposition, SpacesPairsOfCharacters) {
  // The first number belongs to the side of the first character, the second to that of the second.
  // An opening bracket behind an ideograph has its 0.4 in the second, a closing one before an
  // ideograph in the first, and where two brackets meet back to back both get 0.25.
  struct {
    QLCompositionLanguage language;
    const char16_t* pair;
    double first, second;
  } const cases[] = {
      {kJapanese, u"漢「", 0, 0.4},    {kJapanese, u"」漢", 0.4, 0},     {kJapanese, u"、「", 0.4, 0},
      {kJapanese, u"。「", 0.5, 0},    {kJapanese, u"」「", 0.25, 0.25}, {kJapanese, u"。。", 0.5, 0},
      {kSimplified, u"。。", 0.25, 0}, {kJapanese, u"、a", 0.4, 0},      {kJapanese, u"a\u2018", 0, 0},
      {kJapanese, u"\u2019a", 0, 0},   {kTraditional, u"3月", 0.04, 0},  {kJapanese, u")漢", 0.125, 0},
      {kJapanese, u"漢(", 0, 0.125},   {kTraditional, u"，（", 0.25, 0}, {kJapanese, u"漢字", 0, 0},
      {kJapanese, u"가。", 0, 0},      {kJapanese, u"」―", 0.4, 0},      {kJapanese, u"？「", 0, 0.4},
      {kJapanese, u"」々", 0.4, 0},    {kTraditional, u"…「", 0, 0.4},   {kJapanese, u"」가", 0, 0},
      {kJapanese, u"」\u3000", 0, 0},  {kTraditional, u"」”", 0, 0},     {kTraditional, u"…。", 0, 0.25},
      {kTraditional, u"。—", 0.25, 0}, {kJapanese, u"」：", 0, 0},       {kJapanese, u"￥1", 0, 0},
      {kTraditional, u"0％", 0, 0},    {kJapanese, u"漢{", 0, 0.125},    {kJapanese, u"{漢", 0, 0},
      {kSimplified, u"漢»", 0, 0},     {kSimplified, u"»漢", 0.125, 0},
  };
  for (const auto& [language, pair, first, second] : cases) {
    // The class of a character is looked up for the language too, and the same pair can differ by
    // it: two full stops give 0.5 in Japanese and 0.25 in Simplified Chinese. Each character is
    // read as one UTF-16 unit, so a pair with surrogates would not work in this table.
    const Rules::Spacing spacing =
        Rules::GetCharacterSpacing(language, pair[0], Rules::GetCharacterClass(pair[0], language), pair[1],
                                   Rules::GetCharacterClass(pair[1], language));
    // The numbers are compared without tolerance, so the rules must return exactly these constants
    // and not a rounded sum.
    EXPECT_EQ(spacing.firstSpace, first) << PLString::Make(pair)->utf8();
    EXPECT_EQ(spacing.secondSpace, second) << PLString::Make(pair)->utf8();
  }
}

// The language reaches the text through its paragraph style, which covers the whole string. The
// result is created mutable, although its type does not say so, because callers still set kerning
// or vertical forms on it.
TPLRef<PLAttributedString> TextOf(std::u16string_view text, const QLFont* font,
                                  QLCompositionLanguage language) {
  TPLMutableDictionary attributes;
  attributes->set(kQLFontAttributeName, font);
  const auto style = PLAdopt(const_cast<QLParagraphStyle*>(QLParagraphStyleCreate(nullptr, 0)));
  QLParagraphStyleSetCompositionLanguage(style, language);
  attributes->set(kQLParagraphStyleAttributeName, style);
  return PLAdopt(
      PLAttributedStringCreateMutable(PLString::Make(text), PLDictionaryImmutableCopy(attributes)));
}

TPLRef<QLLine> LineOf(std::u16string_view text, const QLFont* font, QLCompositionLanguage language,
                      PLRange kerned = {}) {
  const auto string = TextOf(text, font, language);
  // A kerning of 0 moves nothing, but its presence marks the letters as spaced by hand. An empty
  // range leaves the attribute out altogether.
  if (kerned.length > 0)
    PLAttributedStringSetAttribute(string, kerned, kQLKernAttributeName, PLNumber::Make(0.0));
  return PLAdopt(QLLineCreateWithAttributedString(string));
}

// The size of 24 is what the tests divide by to get ems, so it cannot be changed here alone.
TPLRef<QLFont> NotoSansCJK() {
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc");
  return FontOf(PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t()), 24);
}

// In ems, recorded behind the glyph of a character.
double SpaceAfter(const TLine& line, PLIndex character) {
  // The character index counts in the string of the line, and the glyph index within the run that
  // was found. Dividing by 24 is right only for fonts of that size.
  const TRun& run = line.RunAt(line.FindRunWithCharIndex(character));
  return run.storageRange.GetInterGlyphsExtraSpace(run.GetGlyphIndexForCharIndex<false>(character)) / 24;
}

// Widths in ems. Without rules each sign takes a whole square.
TEST(CJKComposition, SetsPunctuationCloser) {
  const auto font = NotoSansCJK();
  const auto widthOf = [&](const char16_t* text, QLCompositionLanguage language) {
    return LineOf(text, font, language)->object.Width() / 24;
  };
  // With the rules off, six characters take six squares. This is the width that the Japanese one
  // below is measured against.
  EXPECT_NEAR(widthOf(u"漢、「漢」。", QLCompositionLanguage::Off), 6, 0.01);
  EXPECT_NEAR(widthOf(u"漢字漢字", kJapanese), 4, 0.01);
  EXPECT_NEAR(widthOf(u"漢、漢。漢", kJapanese), 5, 0.01) << "where nothing meets, a sign keeps its square";
  // Six ideographs and five signs make 11 squares in all three languages, as none of these signs
  // meets another.
  for (const auto language : {kJapanese, kSimplified, kTraditional})
    EXPECT_NEAR(widthOf(u"漢？漢！漢：漢；漢．漢", language), 11, 0.01) << int(language);
  // Signs meet in two places, the comma with the opening bracket and the closing bracket with the
  // full stop. Together they must save more than half a square, but less than two. The limits are
  // loose since the exact saving depends on the font.
  const double japanese = widthOf(u"漢、「漢」。", kJapanese);
  EXPECT_LT(japanese, 5.5);
  EXPECT_GT(japanese, 4);
}

// Half a square is too low for them.
TEST(CJKComposition, LeavesHighSignsOfAColumnInTheirSquares) {
  // Returns where the ink of each glyph begins along the line. The text has nine characters with
  // one glyph each, and both the range and the loop count on that.
  const auto inkIn = [&](QLCompositionLanguage language) {
    const auto text = TextOf(u"漢？漢！漢：漢；漢", NotoSansCJK(), language);
    PLAttributedStringSetAttribute(text, {0, 9}, kQLVerticalFormsAttributeName, kPLBooleanTrue);
    const auto line = PLAdopt(QLLineCreateWithAttributedString(text));
    std::vector<double> edges;
    for (PLIndex glyph = 0; glyph < 9; ++glyph)
      edges.push_back(line->object.GetImageBounds(nullptr, {glyph, 1}).origin.x);
    return edges;
  };
  for (const auto language : {kJapanese, kSimplified, kTraditional})
    EXPECT_THAT(inkIn(language),
                testing::Pointwise(testing::DoubleNear(0.01), inkIn(QLCompositionLanguage::Off)));
}

// Chinese fonts have the same forms for both.
TEST(CJKComposition, SpacesQuotesOfAColumnAsCornerBrackets) {
  const auto font = PLAdopt(QLFontCreateWithName(String("NotoSansCJKsc-Regular"), 24, nullptr));
  // The range covers five characters, so both texts must have that length. They differ only in the
  // kind of quotes, and their heights may be half a point apart.
  const auto heightOf = [&](std::u16string_view characters) {
    const auto text = TextOf(characters, font, kSimplified);
    PLAttributedStringSetAttribute(text, {0, 5}, kQLVerticalFormsAttributeName, kPLBooleanTrue);
    return PLAdopt(QLLineCreateWithAttributedString(text))->object.Width();
  };
  EXPECT_NEAR(heightOf(u"漢“漢”漢"), heightOf(u"漢『漢』漢"), 0.5);
}

TEST(CJKComposition, SpacesUprightDigitsAsIdeographs) {
  const auto font = PLAdopt(QLFontCreateWithName(String("NotoSansCJKjp-Regular"), 24, nullptr));
  const auto text = TextOf(u"漢8月88日漢", font, kJapanese);
  // The attribute holds the number of digits that share one square: 1 for the 8 and 2 for the 88.
  // Seven characters therefore fill six squares, with no additional space between digits and
  // ideographs.
  for (const PLRange digits : {PLRange{1, 1}, PLRange{3, 2}})
    PLAttributedStringSetAttribute(text, digits, kQLHorizontalInVerticalFormsAttributeName,
                                   PLNumber::Make(digits.length));
  const auto options = PLDictionary::Make({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}});
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(text, options));
  // The empty range stands for the rest of the text, here all of it.
  EXPECT_NEAR(PLAdopt(QLTypesetterCreateLine(typesetter, {}))->object.Width() / 24, 6, 0.01);
}

// As when a hyphen is put in. In the second text the runs stand in another order by then.
TEST(CJKComposition, StaysWhenALineIsMeasuredAgain) {
  for (const char16_t* text : {u"漢、「漢」。漢a", u"\u05D0 漢、漢。漢 \u05D1"}) {
    const auto line = LineOf(text, NotoSansCJK(), kJapanese);
    const double width = line->object.Width();
    // The line is measured again in place from its own glyphs, so the width has to be taken
    // before. Spacing that was added twice or lost would change it. In the second text a
    // measurement that took neighbours in the order of display would see other pairs than the
    // first one did.
    line->object.ResetLine(*line->object.Stream());
    EXPECT_NEAR(line->object.Width(), width, 1e-6);
  }
}

// The blank side of the last sign is kept for the margin, where the text has one direction.
TEST(CJKComposition, TrimsTheEndOfALine) {
  const auto font = NotoSansCJK();
  // The bracket is the last character, at index 1. One Hebrew letter in front, as in the next
  // check, gives the line two directions, and the space becomes 0.
  EXPECT_GT(SpaceAfter(LineOf(u"漢」", font, kJapanese)->object, 1), 0.01);
  EXPECT_EQ(SpaceAfter(LineOf(u"\u05D0漢」", font, kJapanese)->object, 2), 0);
  for (const char16_t* text : {u"漢。\n漢", u"漢。\u2028漢"}) {
    // The line break adds no width of its own, so the longer text is wider by just one ideograph,
    // 24 points. The full stop before the break has the same space as one that ends a line.
    const auto line = LineOf(text, font, kJapanese), first = LineOf(u"漢。", font, kJapanese);
    EXPECT_EQ(line->object.Width(), first->object.Width() + 24) << "where others follow, too";
    EXPECT_EQ(SpaceAfter(line->object, 1), SpaceAfter(first->object, 1));
  }
  const auto sans = PLAdopt(QLFontCreateWithName(String("NotoSans-Regular"), 24, nullptr));
  EXPECT_EQ(LineOf(u"“OK”", sans, kJapanese)->object.GetLeftHangingWidth(), 0)
      << "a sign without a blank side begins at the margin";
}

// Lines are as wide as their characters by themselves, and end where these fit. In the second text a ligature
// is shaped again between runs that stay.
TEST(CJKComposition, SpacesNothingWhereLinesAreCut) {
  const auto sans = PLAdopt(QLFontCreateWithName(String("NotoSans-Regular"), 24, nullptr));
  const struct {
    std::u16string_view text;
    TPLRef<QLFont> font;
    // Lines start at each index up to this one. For the first text that is its last character. For
    // the second it is the f, since a start at 2 would lie inside the ligature; lines may still
    // end there, as with start 0 and length 2.
    size_t lastStart;
  } texts[] = {{u"漢「漢」―A漢、3月」「漢。B漢", NotoSansCJK(), 15}, {u"漢fi漢", sans, 1}};
  for (const auto& [text, font, lastStart] : texts) {
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(TextOf(text, font, kJapanese)));
    for (size_t start = 0; start <= lastStart; ++start) {
      for (size_t length = 1; start + length <= text.size(); ++length) {
        // The substring set as a text of its own is the reference. A line cut from the typesetter
        // must match it, so a space that depends on a neighbour beyond the cut must not remain.
        const double width = LineOf(text.substr(start, length), font, kJapanese)->object.Width();
        const PLRange range{PLIndex(start), PLIndex(length)};
        EXPECT_NEAR(PLAdopt(QLTypesetterCreateLine(typesetter, range))->object.Width(), width, 1e-6)
            << start << "+" << length;
        // The margin of 0.01 keeps rounding from pushing out the last character, and is too small
        // to let another one in.
        EXPECT_EQ(QLTypesetterSuggestClusterBreak(typesetter, range.location, width + 0.01), length) << start;
      }
    }
  }
}

// Or else a line that ends with both would be wider than was measured for the full stop.
TEST(CJKComposition, SpacesNothingBeforeWhiteSpaceWhereLinesAreCut) {
  const auto typesetter =
      PLAdopt(QLTypesetterCreateWithAttributedString(TextOf(u"漢。 漢", NotoSansCJK(), kJapanese)));
  // Three characters take in the space behind the full stop, two end before it. Once the trailing
  // white space is subtracted, both lines must be equally wide.
  const auto withSpace = PLAdopt(QLTypesetterCreateLine(typesetter, {0, 3})),
             without = PLAdopt(QLTypesetterCreateLine(typesetter, {0, 2}));
  EXPECT_NEAR(withSpace->object.Width() - QLLineGetTrailingWhitespaceWidth(withSpace),
              without->object.Width(), 1e-6);
}

TEST(CJKComposition, LeavesCaretsBetweenTheSigns) {
  const auto line = LineOf(u"「漢」字", NotoSansCJK(), kJapanese);
  const TStorageRange& glyphs = line->object.RunAt(0).storageRange;
  // The blank side of the opening bracket hangs over the margin, so the first caret stands to the
  // left of 0. The next one follows after the advance of the bracket. Glyphs and characters share
  // their index here, because they match one to one in a single run.
  double pen = -line->object.GetLeftHangingWidth();
  for (PLIndex i = 0; i < 2; ++i) {
    EXPECT_NEAR(QLLineGetOffsetForStringIndex(line, i, nullptr), pen, 0.01) << i;
    pen += glyphs.AdvanceWidthAt(i);
  }
}

// Letters that are spaced by hand have no rules, and keep their advances.
TEST(CJKComposition, SpacesSignsBesideTextWithoutRules) {
  for (const char16_t* text : {u"。い「", u"、10月"}) {
    // The range behind the sign covers what is kerned: one kana in the first text, the two digits
    // in the second.
    const PLIndex length = text[0] == u'。' ? 1 : 2;
    const TPLRef<QLLine> line = LineOf(text, NotoSansCJK(), kJapanese, {1, length});
    // The sign still gets its space, 0.5 for the full stop and 0.4 for the comma. The last kerned
    // character, at index length, gets none, even though a bracket or an ideograph with rules
    // follows it.
    EXPECT_NEAR(SpaceAfter(line->object, 0), text[0] == u'。' ? 0.5 : 0.4, 0.01);
    EXPECT_EQ(SpaceAfter(line->object, length), 0);
  }
}

// Signs of half the width are measured, and no other glyph loses its kerning.
TEST(CJKComposition, KeepsTheKerningOfVariableFonts) {
  // Builds a layout table with one script, one feature and one lookup that holds the given
  // subtable. The frame is the same for GPOS and GSUB, so the caller chooses between them by the
  // tag it is stored under. The feature index 0 and the counts of 1 are fixed, so a second feature
  // would need more than another argument.
  const auto tableWith = [](uint32_t feature, int type, const TableWriter& subtable) {
    const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({type, 0, 1}).offset16(subtable));
    const auto features = TableWriter().u16({1}).u32(feature).offset16(TableWriter().u16({0, 1, 0}));
    const auto script = TableWriter().offset16(TableWriter().u16({0, 0xFFFF, 1, 0})).u16({0});
    const auto scripts = TableWriter().u16({1}).u32(Tag("DFLT")).offset16(script);
    return BytesOf(TableWriter().u16({1, 0}).offset16(scripts).offset16(features).offset16(lookups));
  };
  // Each of these coverage tables names one glyph: 2 is the ideograph and 3 the comma, as in the
  // character map below.
  const auto letter = TableWriter().u16({1, 1, 2}), comma = TableWriter().u16({1, 1, 3});
  std::map<uint32_t, std::string> tables{
      {Tag("cmap"), CharacterMapTable({{U'漢', 2}, {U'、', 3}})},
      {Tag("GPOS"), tableWith(Tag("kern"), 1, TableWriter().u16({1}).offset16(letter).u16({4, 250}))}};
  // The tables are captured by reference and a new face is made in each call, so changes to the
  // map between calls take effect.
  const auto widthOfLetter = [&] {
    // The numbers are held in variables because the dictionary is given plain pointers to them.
    const auto weight = PLNumber::Make(int64_t(Tag("wght"))), bold = PLNumber::Make(700.0);
    const auto face = PLMake<TInstanceFont>(*FixtureFace("Variable.ttf", tables),
                                            PLDictionary::Make({{weight.get(), bold.get()}}));
    return LineOf(u"漢、", FontOf(face, 24), kJapanese)->object.RunAt(0).storageRange.AdvanceWidthAt(0);
  };
  const double kerned = widthOfLetter();
  // The substitution adds 1 to the glyph index, which turns the comma from 3 into 4 as its form of
  // half the width. The ideograph is not covered, so its advance must stay as it was.
  tables[Tag("GSUB")] = tableWith(Tag("hwid"), 1, TableWriter().u16({1}).offset16(comma).u16({1}));
  EXPECT_EQ(widthOfLetter(), kerned);
  // Without GPOS the ideograph loses its additional 250 units. This shows that the kerning was in
  // effect before; otherwise the equality above would prove nothing.
  tables.erase(Tag("GPOS"));
  EXPECT_LT(widthOfLetter(), kerned);
}

}  // namespace
