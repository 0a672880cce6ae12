/*
 * Checks how text turns into glyphs and back, which characters a face covers, and which script its
 * tables say it was made for. Most tests replace the character map of a fixture, open the result
 * as a face and compare the glyphs for a short text. UTF-16 input gives one glyph for each unit
 * and UTF-32 input one for each code point, so the second half of a pair has a slot only in the
 * former. The glyphs and the answer whether all was mapped are separate results: a 0 in the array
 * need not mean that a character is missing.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>

#include "faces/FontAttributes.h"
#include "faces/TcmapTable.h"
#include "fonts/FontCharacters.h"
#include "support/Fonts.h"

namespace {

using testing::ElementsAre;

std::vector<uint16_t> GlyphsOf(const TBaseFont* face, std::u16string_view text, bool* all = nullptr) {
  // No expected result contains 99, so a slot that was never written shows up in the comparison.
  std::vector<uint16_t> glyphs(text.size(), 99);
  const bool mapped =
      QLFontGetGlyphsForCharacters(FontOf(face, 10), text.data(), glyphs.data(), long(text.size()));
  if (all) *all = mapped;
  return glyphs;
}

// The fixtures have a space (1), A (2), B (3), x (4) and U+1F600 (5).
TEST(CharacterMapping, GivesOneGlyphAUnit) {
  struct Case {
    const char* font;
    std::u16string text;
    std::vector<uint16_t> glyphs;
    bool all;
    const char* why;
  };
  // In the row with the pair, the 0 after glyph 5 belongs to the second unit and does not count as
  // missing. The same holds for a selector without a glyph. Where the font has a variant, the
  // selector works on the letter before it: A changes from 2 to 3 and the selector's own slot
  // becomes 0xFFFF, not 0.
  const Case cases[] = {
      {"Plain.ttf", u"Ax B", {2, 4, 1, 3}, true, "letters"},
      {"Plain.ttf", u"A?B", {2, 0, 3}, false, "an unknown character among others"},
      {"Plain.ttf", u"\U0001F600x", {5, 0, 4}, true, "a pair has its glyph at the first unit"},
      {"Plain.ttf", u"A\xA0\t\n\r\x2028", {2, 1, 1, 1, 1, 1}, true, "these look like a space"},
      {"Plain.ttf", u"\U0001F600\xFE0F\xA0", {5, 0, 0, 1}, true, "and do so after an emoji"},
      {"Plain.ttf", u"\U0001F601\xA0", {0, 0, 1}, false, "also after one that is unknown"},
      {"Plain.ttf",
       u"A\xFE0F",
       {2, 0},
       true,
       "a selector that changes nothing is no reason for another font"},
      {"Variants.ttf", u"A\xFE00", {3, 0xFFFF}, true, "a selector that changes the letter"},
      {"Plain.ttf", u"\xD83D", {0}, false, "half a pair"},
  };
  for (const Case& c : cases) {
    bool all = false;
    EXPECT_EQ(GlyphsOf(FixtureFace(c.font), c.text, &all), c.glyphs) << c.why;
    EXPECT_EQ(all, c.all) << c.why;
  }
}

TEST(CharacterMapping, KeepsSelectorsThatTheFaceShapesWith) {
  // The map has both selectors, so the two results differ by rule and not for lack of a glyph.
  const std::string map = CharacterMapTable({{'A', 2}, {0xFE00, 4}, {0xFE0F, 4}});
  const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), map}});
  EXPECT_THAT(GlyphsOf(face, u"A\xFE00"), ElementsAre(2, 4));
  EXPECT_THAT(GlyphsOf(face, u"A\xFE0F"), ElementsAre(2, 0)) << "the emoji may be in another font";
}

TEST(CharacterMapping, ShowsCharactersAsOthersThatTheFaceHas) {
  struct Case {
    std::map<char32_t, uint16_t> has;
    char16_t character;
    uint16_t glyph;
  };
  // The first three rows show the order of choice for the no-break hyphen, 0x2011: its own glyph,
  // then that of 0x2010, then that of the plain hyphen. A space is no substitute for it.
  const Case cases[] = {
      {{{'-', 4}}, 0x2011, 4},    {{{'-', 4}, {0x2010, 3}}, 0x2011, 3}, {{{'-', 4}, {0x2011, 2}}, 0x2011, 2},
      {{{0x2005, 4}}, 0x202F, 4}, {{{0xFEFF, 4}}, 0x2060, 4},           {{{' ', 1}}, 0x2011, 0},
      {{{0x03A9, 4}}, 0x2126, 4},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(uint32_t(c.character));
    const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable(c.has)}});
    EXPECT_THAT(GlyphsOf(face, {&c.character, 1}), ElementsAre(c.glyph));
    uint16_t glyphs[3];
    // The range starts one character early, so the one in question is in the middle and its glyph
    // is at index 1.
    ASSERT_TRUE(QLFontGetGlyphsForCharacterRange(FontOf(face, 10), glyphs, {c.character - 1, 3}));
    EXPECT_EQ(glyphs[1], c.glyph);
    // The character set has to count substitutes as well. Otherwise it would deny a character for
    // which the calls above give a glyph.
    EXPECT_EQ(PLAdopt(QLFontCopyCharacterSet(FontOf(face, 10)))->contains(c.character), c.glyph != 0);
  }
}

TEST(CharacterMapping, ReplacesTheLineEndsOfOldKoreanFonts) {
  // The line feed has a glyph of its own here, 4. The test expects 1, the space, so the face must
  // replace a glyph that was found and not merely fill a gap.
  const std::string map = CharacterMapTable({{' ', 1}, {'\n', 4}, {'A', 2}});
  const auto data = PLMake<PLData>(FontWithTables("Plain.ttf", {{Tag("cmap"), map}}));
  struct Korean final : TBaseFont {
    using TBaseFont::TBaseFont;
    bool IsMicrosoftKorean() const override { return true; }
    // The object is deleted as the type it was made as, which is the reason for overriding this in
    // the subclass.
    void destroy() const override { delete this; }
  };
  const auto font = DRFontCreateFontsFromData(data).at(0);
  const auto face = PLMake<Korean>(font, TBaseFont::is_unregistered_t());
  EXPECT_THAT(GlyphsOf(face, u"A\n"), ElementsAre(2, 1));
  uint16_t glyphs[2];
  // The range is the line feed and the character after it. The second is not in the map and stays
  // 0, so only the line end is replaced.
  face->GetGlyphsForCharacterRange({'\n', 2}, glyphs);
  EXPECT_THAT(glyphs, ElementsAre(1, 0));
}

TEST(CharacterMapping, TakesCodePointsToo) {
  const auto face = FixtureFace("Plain.ttf");
  const auto font = FontOf(face, 10);
  const auto glyphsOf = [&](std::u32string_view text, bool all) {
    // One slot more than needed gives even the empty text a real buffer. It is taken off again
    // before the comparison.
    std::vector<uint16_t> glyphs(text.size() + 1, 99);
    EXPECT_EQ(QLFontGetGlyphsForLongCharacters(font, text.data(), glyphs.data(), long(text.size())), all);
    glyphs.pop_back();
    return glyphs;
  };
  EXPECT_THAT(glyphsOf(U"xA", true), ElementsAre(4, 2));
  EXPECT_THAT(glyphsOf(U"A\U0001F600x", true), ElementsAre(2, 5, 4));
  EXPECT_THAT(glyphsOf(U"\U0001F601\U0001F600", false), ElementsAre(0, 5));
  EXPECT_THAT(glyphsOf(U"\U0001F600\uFE0F", true), ElementsAre(5, 0)) << "a selector needs no glyph";
  // The first value is 0x110041. Code that kept only its low 16 bits would see 0x41 and give the
  // glyph of A, so the expected 0 shows that the whole value is looked at.
  EXPECT_THAT(glyphsOf(std::u32string{0x110000 + 'A', 0x1F600}, false), ElementsAre(0, 5))
      << "past the last character";
  EXPECT_THAT(glyphsOf(U"", true), ElementsAre());
  uint16_t glyphs[3];
  ASSERT_TRUE(QLFontGetGlyphsForCharacterRange(font, glyphs, {0x1F5FF, 3}));
  EXPECT_THAT(glyphs, ElementsAre(0, 5, 0));
  // Three characters from 0x10FFFF would run past the last code point, and the call refuses
  // instead of filling in a part.
  EXPECT_FALSE(QLFontGetGlyphsForCharacterRange(font, glyphs, {0x10FFFF, 3}));

  EXPECT_EQ(Text(PLAdopt(QLFontCopyStringForGlyph(font, 2))), "AΑ") << "Latin and Greek";
  EXPECT_EQ(Text(PLAdopt(QLFontCopyStringForGlyph(font, 0))), "");
}

TEST(CharacterMapping, KnowsTheSpaceAndWhatIsNotSeen) {
  struct Case {
    std::map<char32_t, uint16_t> has;
    // A glyph is listed here if it may be treated as invisible. In the first row all three
    // characters share glyph 2 and it is not listed. In the fourth the joiner has the glyph of the
    // space, 1, which must stay visible, and 0x180E does not make glyph 2 unseen, so only the two
    // selectors' glyphs remain.
    std::vector<uint16_t> unseen;
  };
  const Case cases[] = {
      {{{0x200C, 2}, {0x200D, 2}, {0x034F, 2}}, {}},
      {{{0x200D, 2}}, {2}},
      {{{0x200C, 2}, {0x034F, 3}}, {2, 3}},
      {{{0x200D, 1}, {0xFE00, 4}, {0x180B, 3}, {0x180E, 2}}, {3, 4}},
      {{}, {}},
  };
  // Each row is copied because the space is added to its map, and the rows themselves are
  // constant.
  for (Case c : cases) {
    c.has[' '] = 1;
    const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable(c.has)}});
    const auto& glyphs = face->GetCachedSpaceAndJoinerGlyphs();
    EXPECT_EQ(glyphs.space, 1);
    std::vector<uint16_t> unseen;
    // The fixture has six glyphs, so this also asks about numbers past its end and about glyph 0.
    for (uint16_t glyph = 0; glyph < 10; ++glyph)
      if (glyphs.unseen.view().Has(glyph)) unseen.push_back(glyph);
    EXPECT_EQ(unseen, c.unseen);
  }
}

// --- Coverage

TEST(CharacterCoverage, CountsWhatTheFaceShows) {
  struct Case {
    const char16_t* text;
    long covered;
    bool first;
    PLRange range;
    bool any;
  };
  // Lengths are in UTF-16 units, so the emoji counts as two. In "?AB?x" three units are covered,
  // but the range is only the first run, {1, 2}, and leaves out the x. The text selector 0xFE0E
  // adds to the count of a covered text but not to the range, whereas the emoji selector 0xFE0F
  // adds to neither.
  const Case cases[] = {
      {u"A?B", 2, true, {0, 1}, true},          {u"?AB?x", 3, false, {1, 2}, true},
      {u"x\U0001F600?", 3, true, {0, 3}, true}, {u"A\xFE0E", 2, true, {0, 1}, true},
      {u"A\xFE0F", 1, true, {0, 1}, true},      {u"\xFE0F", 0, false, {0, 0}, false},
      {u"\x200D", 0, false, {0, 0}, false},     {u"", 0, false, {0, 0}, false},
  };
  const auto face = FixtureFace("Plain.ttf");
  for (const Case& c : cases) {
    const std::u16string_view text(c.text);
    SCOPED_TRACE(PLString::Make(text)->utf8());
    // It starts as true, so the rows that expect false also check that the call writes it, even
    // for empty text.
    bool first = true;
    EXPECT_EQ(face->CharactersCovered(text.data(), long(text.size()), &first), c.covered);
    EXPECT_EQ(first, c.first);
    EXPECT_EQ(face->CharacterRangeCovered(text.data(), long(text.size())), c.range);
    EXPECT_EQ(
        face->CharacterSetCoversCharacters(face->GetCharacterSetInternal(), text.data(), long(text.size())),
        c.any);
  }
}

TEST(CharacterCoverage, LeavesEmojiPartsToTheEmojiFont) {
  const auto emoji = PLMake<EmojiFace>();
  // For an emoji face the selectors change places: 0xFE0F counts as covered and 0xFE0E does not. A
  // joiner or a skin tone is covered even when it stands alone.
  EXPECT_EQ(emoji->CharactersCovered(u"\U0001F600\xFE0F", 3, nullptr), 3);
  EXPECT_EQ(emoji->CharactersCovered(u"\U0001F600\xFE0E", 3, nullptr), 2);
  EXPECT_EQ(emoji->CharactersCovered(u"\x200D", 1, nullptr), 1);
  EXPECT_EQ(emoji->CharactersCovered(u"\U0001F3FB", 2, nullptr), 2);
}

// --- Encodings

// Records of 'cmap' by platform and encoding, all for one empty subtable.
std::string Encodings(std::initializer_list<std::pair<int, int>> records) {
  // This is a subtable of format 12 in its shortest form: format, padding, a length of 16 bytes,
  // language 0 and no groups. It maps nothing, so only the records that point to it can affect the
  // result.
  const TableWriter map = TableWriter().u16({12, 0}).u32(16).u32(0).u32(0);
  TableWriter cmap;
  cmap.u16({0, int(records.size())});
  for (const auto& [platform, encoding] : records) cmap.u16({platform, encoding}).offset32(map);
  return BytesOf(cmap);
}

TEST(CharacterEncodings, TellForWhichScriptAFontWasMade) {
  const auto os2 = [](std::initializer_list<int> codePages, std::initializer_list<int> unicodeRanges = {}) {
    std::string table(86, '\0');
    // This makes it version 1 of the table, the first that has the code page fields at byte 78.
    table[1] = 1;
    const auto set = [&](size_t words, int bit) {
      // The fields are 32-bit words with the high byte first, so the low bits are in the last byte
      // of each word. Code page bit 17 goes to byte 78 + 0 + 3 - 2 = 79 as 2, and Unicode range
      // bit 70 to byte 42 + 8 + 3 - 0 = 53 as 0x40.
      table[words + size_t(bit) / 32 * 4 + 3 - size_t(bit) % 32 / 8] |= char(1 << bit % 8);
    };
    for (const int bit : codePages) set(78, bit);
    for (const int bit : unicodeRanges) set(42, bit);
    return table;
  };
  struct Case {
    const char* why;
    std::string os2, cmap;
    uint32_t encoding;
    // This has one bit for each encoding listed under platform 1: encodings 1 and 3 give 2 + 8 =
    // 0xA, and 0 and 25 give 0x2000001. Records of platform 3 add nothing, and neither does
    // encoding 32.
    int64_t encodings = 0;
  };
  const std::string unicode = Encodings({{3, 1}});
  // Code page 17 decides only when it stands alone: together with bit 0 the answer is 0. The map's
  // records go before the code pages when they name a script, as the row with encoding 25 shows.
  const Case cases[] = {
      {"Japanese code page", os2({0, 17}), unicode, 0},
      {"only the Japanese one", os2({17}), unicode, 1},
      {"Tibetan letters", os2({}, {70}), unicode, 26},
      {"both say Korean", os2({19}), Encodings({{1, 1}, {1, 3}}), 3, 0xA},
      {"the map knows better", os2({17}), Encodings({{1, 0}, {1, 25}}), 25, 0x2000001},
      {"the map has Roman only", os2({17}), Encodings({{1, 0}, {1, 32}}), 0, 1},
      {"nobody knows", "", unicode, 0x100},
  };
  for (const Case& c : cases) {
    const auto face = FixtureFace("Plain.ttf", {{Tag("OS/2"), c.os2}, {Tag("cmap"), c.cmap}});
    EXPECT_EQ(QLFontGetStringEncoding(FontOf(face, 10)), c.encoding) << c.why;
    EXPECT_EQ(face->CopyHaldenwareEncodings()->integer(), c.encodings) << c.why;
  }
  // Without a font the answer is the same as for a font that tells nothing.
  EXPECT_EQ(QLFontGetStringEncoding(nullptr), 0x100u);
}

}  // namespace
