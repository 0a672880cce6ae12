// Korean text before the font's rules are applied.
#include <gtest/gtest.h>

#include "shaping/TLayoutTables.h"
#include "shaping/engines/hangul/HangulShapingEngine.h"
#include "support/TextGlyphs.h"

namespace {

// Has the characters of both texts and no others. U+302F takes no room. The features for the three letters of
// a syllable have lookups 0 to 2.
TPLRef<QLFont> FontFor(std::u16string_view text, std::u16string_view shaped) {
  // Glyphs are numbered from 1 in the order in which characters first appear, first in text and
  // then in shaped. For U+1100 U+1161 and U+AC00 that gives 1, 2 and 3.
  std::map<char32_t, uint16_t> characters;
  uint16_t glyph = 1;
  for (const std::u16string_view each : {text, shaped}) {
    for (const char16_t c : each) {
      // U+302F is tested first so that it uses up no number. A character seen before is not
      // inserted again and keeps its glyph.
      if (c != 0x302F && characters.emplace(c, glyph).second) ++glyph;
    }
  }
  // Glyph 5 is the one whose width is zero in the table below. The two texts may therefore have at
  // most four other characters between them, or the fifth would share this glyph.
  characters[0x302F] = 5;
  TableWriter metrics;
  for (const int width : {1000, 1000, 1000, 1000, 1000, 0}) metrics.u16({width, 0});

  // The features are sorted by tag, which puts 'tjmo' before 'vjmo'. Their lookups are still 0 for
  // the first letter, 1 for the vowel and 2 for the last letter, as Shape expects.
  const auto features = TableWriter()
                            .u16({3})
                            .u32(Tag("ljmo"))
                            .offset16(TableWriter().u16({0, 1, 0}))
                            .u32(Tag("tjmo"))
                            .offset16(TableWriter().u16({0, 1, 2}))
                            .u32(Tag("vjmo"))
                            .offset16(TableWriter().u16({0, 1, 1}));
  const auto script = TableWriter().offset16(TableWriter().u16({0, 0xFFFF, 3, 0, 1, 2})).u16({0});
  const auto scripts = TableWriter().u16({1}).u32(Tag("hang")).offset16(script);
  // Three lookups without any content are enough, because Shape reads the plan and never applies
  // it.
  const auto gsub = TableWriter().u16({1, 0}).offset16(scripts).offset16(features).offset16(
      TableWriter().u16({3, 0, 0, 0}));
  const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable(characters)},
                                              {Tag("hmtx"), BytesOf(metrics)},
                                              {Tag("GSUB"), BytesOf(gsub)}});
  return FontOf(face, 10);
}

// The letter whose forms each glyph gets, "-" for none.
std::string Shape(TextGlyphs& glyphs) {
  // SetFeatures does two things that the tests check: it composes, splits or reorders the glyphs
  // in the view, and it enters into the plan which glyphs get which feature.
  TRunGlue& view = glyphs.view();
  OTL::GlyphLookups plan;
  HangulShapingEngine(glyphs.text(), view)
      .SetFeatures(TLayoutTables::Of(view.Font()).GSUBFor(Tag("hang"), 0), plan);
  // Measured after SetFeatures, which may have made the run longer: U+AC00 U+11C3 starts with two
  // glyphs and can end with three.
  std::string forms(size_t(view.length()), '-');
  for (size_t i = 0; i < plan.size(); ++i) {
    // Only the first glyph of a span is marked, so a span of several glyphs would show as one
    // letter followed by "-". A span outside the run makes at() throw.
    for (const auto& span : plan.SpansOf(plan[i]))
      forms.at(size_t(span.glyphs.location)) = "LVT"[plan[i].lookup.lookup];
  }
  return forms;
}

}  // namespace

TEST(HangulSyllables, AreGlyphsOrFormsOfTheirLetters) {
  struct Case {
    std::u16string_view text, shaped;
    const char* forms;
    const char* why;
  };
  // Both strings go into the font, so naming a character in either is what gives the font a glyph
  // for it. U+1100 U+1161 becomes U+AC00 in the first case, and stays two letters in the fourth,
  // where neither string has the syllable. The forms have one place for each slot of the run,
  // hence "--" for two letters that became one syllable.
  const Case cases[] = {
      {u"\u1100\u1161", u"\uAC00", "--", "two letters"},
      {u"\u1112\u1175\u11C2", u"\uD7A3", "---", "the last syllable of all"},
      {u"\uAC00\u11A8", u"\uAC01", "--", "a syllable and a letter"},
      {u"\u1100\u1161", u"\u1100\u1161", "LV", "the font lacks the syllable"},
      {u"\u1113\u1161\u11A8", u"\u1113\u1161\u11A8", "LVT", "an old letter before modern ones"},
      {u"\uAC00\u11C3", u"\u1100\u1161\u11C3", "LVT", "an old letter behind a modern syllable"},
      {u"\uAC00\u11C3", u"\uAC00\u11C3", "--", "and the font lacks the modern letters"},
      {u"\uAC01\u1161\u1100", u"\uAC01\u1161\u1100", "---", "letters that belong to no syllable"},
      {u"\uAC00\u302E", u"\u302E\uAC00", "--", "a tone mark stands to the left"},
      {u"\u1113\u1161\u302E", u"\u302E\u1113\u1161", "-LV", "of all letters"},
      {u"\uAC00\u302F", u"\uAC00\u302F", "--", "a font that places it itself"},
      {u"\uAC01\u1161\u302E", u"\uAC01\u302E\u1161", "---", "of a vowel alone"},
      {u"\u302E", u"\u302E\u25CC", "--", "a tone mark without a syllable"},
      {u"\u302F", u"\u25CC\u302F", "--", "in the other font"},
      {u"a\u302E", u"a\u302E", "--", "a font without a circle"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    const auto font = FontFor(c.text, c.shaped);
    // Both runs use the same font, so equal names mean equal glyphs.
    TextGlyphs glyphs(font, c.text), expected(font, c.shaped);
    // This call changes the glyphs, so it has to come before their names are compared.
    EXPECT_EQ(Shape(glyphs), c.forms);
    EXPECT_EQ(glyphs.Names(), expected.Names());
  }
}

TEST(HangulSyllables, StayWholeWhenThereIsNoRoomForTheirLetters) {
  TextGlyphs glyphs(FontFor(u"\uAC00\u11C3", u"\u1100\u1161"), u"\uAC00\u11C3");
  const std::string before = glyphs.Names();
  // The same text is split into three letters above. Without the callback the run cannot grow from
  // two glyphs to three, so the syllable must be left as it was, with no forms planned.
  glyphs.view().resizeCallback = nullptr;
  EXPECT_EQ(Shape(glyphs), "--");
  EXPECT_EQ(glyphs.Names(), before);
}
