// Thai, Lao and Khmer text before the font's rules are applied.
#include <gmock/gmock.h>

#include "shaping/engines/khmer/KhmerShapingEngine.h"
#include "shaping/engines/thai/ThaiShapingEngine.h"
#include "support/TextGlyphs.h"

namespace {

// The last feature that each glyph may get, "-" for those without.
std::string LastFeatures(const TGlyphAuxDataList& glyphs) {
  std::string text;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const TGlyphAuxDataListEntry& glyph = glyphs[i];
    // The features end with a zero. The loop stops at the last tag before it, or at the zero
    // itself if there is no tag, which gives "-". A tag is spelt from its highest byte down.
    const uint32_t* tag = glyph.features;
    while (tag[0] && tag[1]) ++tag;
    text += text.empty() ? "" : " ";
    if (!*tag) text += "-";
    for (int shift = 24; *tag && shift >= 0; shift -= 8) text += char(*tag >> shift);
  }
  return text;
}

// Gives each engine the same plain signature, so that a Script can hold it as a pointer. The
// result tells whether the glyphs were changed.
template <class Engine>
bool Shape(TextGlyphs& glyphs) {
  return Engine(glyphs.text(), glyphs.view()).ApplyScriptShaping();
}
struct Script {
  const char* font;
  bool (*shape)(TextGlyphs& glyphs);
};
constexpr Script kThai{"NotoSansThai-Regular", Shape<ThaiShapingEngine>};
constexpr Script kLao{"NotoSansLao-Regular", Shape<LaoShapingEngine>};
constexpr Script kKhmer{"NotoSansKhmer-Regular", Shape<KhmerShapingEngine>};

}  // namespace

TEST(SoutheastAsianEngines, BringGlyphsIntoTheOrderOfTheFont) {
  struct Case {
    Script script;
    std::u16string text;
    std::u16string expected;
    const char* why;
  };
  // The expected text lists characters in the order of the glyphs wanted. For U+1780 U+17BE the
  // left half U+17C1 goes before the letter and U+17BE stays behind it, so two glyphs become
  // three.
  const Case cases[] = {
      {kThai, u"\u0E01\u0E33", u"\u0E01\u0E4D\u0E32", "AM is a sign above and a vowel after the letter"},
      {kThai, u"\u0E01\u0E48\u0E33", u"\u0E01\u0E4D\u0E48\u0E32", "the sign goes below the tone mark"},
      {kThai, u"\u0E01\u0E4D\u0E33", u"\u0E01\u0E4D\u0E4D\u25CC\u0E32", "the sign's place is taken"},
      {kThai, u"\u0E1B\u0E48\u0E32 \u0E40\u0E01", u"\u0E1B\u0E48\u0E32 \u0E40\u0E01", "already in order"},
      {kLao, u"\u0E81\u0EC8\u0EB3", u"\u0E81\u0ECD\u0EC8\u0EB2", "as in Thai"},
      {kKhmer, u"\u1780\u17C1", u"\u17C1\u1780", "vowel before the letter"},
      {kKhmer, u"\u1780\u17BE", u"\u17C1\u1780\u17BE", "vowel on two sides"},
      {kKhmer, u"\u1780\u17D2\u179A\u17C1", u"\u17C1\u17D2\u179A\u1780", "RO below is drawn from the left"},
      {kKhmer, u"\u1780\u17C1\u17B8", u"\u17C1\u1780\u17B8", "the same, written in its halves"},
      {kKhmer, u"\u1780\u17C1\u17D2\u179A", u"\u17C1\u17D2\u179A\u1780", "RO below written after the vowel"},
      {kKhmer, u"\u17B6", u"\u25CC\u17B6", "vowel without a letter"},
      {kKhmer, u"\u25CC\u17B6", u"\u25CC\u17B6", "which the text shows itself"},
      {kKhmer, u"\u17C1", u"\u17C1\u25CC", "the circle is the letter"},
      {kKhmer, u"\u1780\u17BE\u17C6\u17C1", u"\u17C1\u1780\u17BE\u17C6\u17C1", "a vowel too many stays"},
      {kKhmer, u"\U00010000\u1780\u17C1", u"\U00010000\u17C1\u1780", "after a character of two units"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    const auto font = NotoFont(c.script.font);
    TextGlyphs glyphs(font, c.text), expected(font, c.expected);
    // The expected glyphs never go through an engine, so the second unit of U+10000 has to be
    // filtered out here for the names to match.
    expected.view().FilterSurrogates(expected.text(), nullptr);
    EXPECT_EQ(c.script.shape(glyphs), c.text != c.expected);
    EXPECT_EQ(glyphs.Names(), expected.Names());
    // The entries must keep step with the glyphs, also where some were inserted.
    EXPECT_EQ(glyphs.auxData.size(), size_t(glyphs.view().length()));
  }
}

TEST(SoutheastAsianEngines, GiveKhmerGlyphsTheFeaturesOfTheirPlace) {
  // Two syllables of four characters each. In the first, U+17D2 U+179A move before the letter,
  // which becomes glyph 2, and the vowel with cfar is glyph 3. The second keeps its order and
  // begins at glyph 4.
  TextGlyphs glyphs(NotoFont(kKhmer.font), u"\u1780\u17D2\u179A\u17B6\u1781\u17D2\u1798\u17BB");
  kKhmer.shape(glyphs);
  EXPECT_EQ(LastFeatures(glyphs.auxData), "pstf pstf - cfar - pstf pstf pstf");
  EXPECT_EQ(glyphs.auxData[3].syllable, glyphs.auxData[0].syllable);
  EXPECT_NE(glyphs.auxData[4].syllable, glyphs.auxData[0].syllable);
}

TEST(SoutheastAsianEngines, KeepAVowelWholeWhenThereIsNoRoomForItsParts) {
  TextGlyphs glyphs(NotoFont(kThai.font), u"\u0E19\u0E49\u0E33");
  const std::string before = glyphs.Names();
  // Dividing U+0E33 takes one more glyph, and without the callback the list cannot grow. The
  // engine must then report no change and leave nothing half done.
  glyphs.view().resizeCallback = nullptr;
  EXPECT_FALSE(kThai.shape(glyphs));
  EXPECT_EQ(glyphs.Names(), before);
}

TEST(SoutheastAsianEngines, LeaveTextFromRightToLeftAlone) {
  // The -1 makes the text run from right to left. From left to right the same characters are
  // divided, as the table above shows.
  TextGlyphs glyphs(NotoFont(kKhmer.font), u"\u1780\u17BE", -1);
  const std::string before = glyphs.Names();
  EXPECT_FALSE(kKhmer.shape(glyphs));
  EXPECT_EQ(glyphs.Names(), before);
}
