// Indic text in fonts of the oldest kind, text that is spelt wrong, and syllables of two colours.
#include <gtest/gtest.h>
#include <plinth/PLAttributedString.h>

#include "support/Lines.h"
#include "support/TextGlyphs.h"

namespace {

// A text, the names of the glyphs its line should show from left to right, and a note for the
// failure message. Both tables of cases below use it.
struct Case {
  std::u16string_view text;
  const char* glyphs;
  const char* why;
};

}  // namespace

TEST(IndicEngine, GivesOldFontsTheGlyphsInTheirFinalOrder) {
  // In the first case four characters give three glyphs: KA and its virama merge into the half
  // form, and the vowel sign, last in the text, comes out first.
  const Case cases[] = {
      {u"\u0915\u094D\u0915\u093F", "i ka.half ka", "vowel I before both letters"},
      {u"\u0930\u094D\u0915\u093E", "ka aa ra.reph", "reph after the vowel"},
      {u"\u0930\u094D\u200D\u0915", "ra.half ka", "RA in its half form"},
      {u"\u0930\u094D\u200D", "ra virama", "without a letter to stand before"},
      {u"\u0915\u094D\u0930\u093E", "ka ra.below aa", "RA below"},
      {u"\u0915\u094D\u0930\u094D\u0915", "ka.half ra.below ka", "RA below a letter before the base"},
      {u"\u09B0\u09CD\u0995\u09CD\u09AF\u09BE", "ka ra.reph ya.after aa", "reph before YA in Bengali"},
      {u"\u0C95\u0CCD\u0CB0\u0CCB", "ka e uu ra.below length", "parts of a vowel join KA in Kannada"},
      {u"\u0C95\u200C\u0CCD\u0CB0\u0CC2", "ka.uu ra.below",
       "also behind a ZWNJ, which is for what comes below"},
      {u"\u0D15\u0D4D\u0D15\u0D46", "ka.half e.ka",
       "vowel E moves up to the base in Malayalam, and joins it"},
      {u"\u0D15\u0D4D\u0D30\u0D46", "e.ka ra.below", "but stays before KA with RA below"},
      {u"\u0915\u094D\u0917", "ka ga.below", "a form that stands in 'vatu' only"},
      {u"\u0915\u093C", "qa", "a letter with a nukta that the font has only as one character"},
  };
  // One font serves all cases, with Devanagari, Bengali, Kannada and Malayalam among them, so the
  // rules that differ must come from the script of the text.
  const auto font = FontOf(FixtureFace("OldIndic.ttf"), 10);
  for (const Case& c : cases) EXPECT_EQ(NamesOf(LineOf(c.text, InFont(font))->object), c.glyphs) << c.why;
}

TEST(IndicEngine, ShowsMarksWithoutALetterOnACircle) {
  // A sign with nothing to carry it gets a U+25CC that the text does not have. If the text has the
  // circle already, no second one is added. A repeated vowel sign gets a circle of its own in one
  // case and none in another, so repetition alone does not decide it.
  const Case cases[] = {
      {u"\u093E", "uni25CC aavowelsigndeva", "vowel"},
      {u"\u093F", "ivowelsigndeva uni25CC", "vowel before the letter"},
      {u"\u094B\u0902", "uni25CC ovowelsignanusvaradeva", "vowel with a sign of its own"},
      {u"\u094D", "uni25CC viramadeva", "virama"},
      {u"\u25CC\u093E", "uni25CC aavowelsigndeva", "the text has the circle"},
      {u"\u0905\u093E", "adeva uni25CC aavowelsigndeva", "looks like the letter AA"},
      {u"\u0915\u0947\u0947", "kadeva evowelsigndeva uni25CC evowelsigndeva", "one too many"},
      {u"\u0915\u093E\u093E", "kadeva aavowelsigndeva aavowelsigndeva", "vowel that may be drawn out"},
      {u"\u0915\u094D\u093C\u0937", "kanuktaprehalfdeva ssadeva", "nukta after the virama"},
  };
  const auto font = NotoFont("NotoSansDevanagari-Regular");
  for (const Case& c : cases) EXPECT_EQ(NamesOf(LineOf(c.text, InFont(font))->object), c.glyphs) << c.why;
}

// Colours may split a syllable between runs, but they must not change how it is shaped. The word
// is the Kannada one from the first test and has to give the same glyphs.
TEST(IndicEngine, OrdersGlyphsOfDifferentColours) {
  const auto font = FontOf(FixtureFace("OldIndic.ttf"), 10);
  const std::u16string word = u"\u0C95\u0CCD\u0CB0\u0CCB";
  // Starts at 1, as 0 would give the whole word one colour. The four characters are thus split
  // after the first, the second and the third.
  for (size_t start = 1; start < word.size(); ++start) {
    const auto text = PLAdopt(PLAttributedStringCreateMutable(PLString::Make(word), InFont(font)));
    const PLRange rest{PLIndex(start), PLIndex(word.size() - start)};
    // It only matters that the attribute differs between the two parts; the number is never drawn.
    PLAttributedStringSetAttribute(text, rest, kQLForegroundColorAttributeName, PLNumber::Make(1));
    const auto line = PLAdopt(QLLineCreateWithAttributedString(text));
    std::string glyphs = NamesOf(line->object);
    // A bar marks the border between two runs. Each is taken out with the space before it, so "ka
    // | e" becomes "ka e" and the result no longer depends on where the runs end.
    for (size_t bar; (bar = glyphs.find(" |")) != std::string::npos;) glyphs.erase(bar, 2);
    EXPECT_EQ(glyphs, "ka e uu ra.below length") << start;
    // Reordering moves glyphs across the border of the colours, and no character may get lost from
    // the ranges of the runs on the way.
    EXPECT_TRUE(CoversAllCharacters(line->object, word.size())) << start;
  }
}

// The acute is of another font. The glyphs of GHA and its virama, which became part of the vowel's, are left
// in a run of their own that disappears.
TEST(IndicEngine, LeavesCharactersWithoutAGlyphToOneNeighbour) {
  const std::u16string_view text = u"\u25CC\u0C4D\u0C18\u0C48\u0301";
  const auto line = LineOf(text, InFont(NotoFont("NotoSansTelugu-Regular")));
  // Only the coverage of the five characters is checked, not the glyphs or the number of runs.
  EXPECT_TRUE(CoversAllCharacters(line->object, text.size()));
}
