/*
 * Checks the way from characters to glyphs and back. Fixture fonts serve for whole strings with
 * pairs and variation selectors, an embedded font for a map that covers everything, and tables put
 * together word by word for the single cmap formats. The tests on strings go through the font
 * functions, while the one on formats reads the subtables directly.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/tracery/DRFont.h"
#include "support/Fonts.h"

namespace {

using testing::ElementsAre;

// In the order of the fixtures' glyphs.
enum Glyph : uint16_t { kNone, kSpace, kA, kB, kX, kSmile, kDeleted = 0xFFFF };

// Gives the first font of a fixture file, which has to contain at least one, as the index is not
// checked.
TPLRef<DRFont> Font(const char* file) {
  return DRFontCreateFontsWithURL(PLURL::MakeWithPath(std::string(TEST_FONTS "/") + file))[0];
}

TEST(CharacterMap, GivesAGlyphForEachUnit) {
  // There is one glyph for each UTF-16 unit, and kDeleted stands where a selector was used up by
  // the character before it. The count is of units, not glyphs: in the first case A, both halves
  // of the pair and the Greek letter make 4, and only the question mark is missing.
  const struct {
    const char* file;
    std::u16string text;
    std::vector<uint16_t> glyphs;
    PLIndex mapped;
    const char* why;
  } cases[] = {
      {"Plain.ttf", u"A😀?Α", {kA, kSmile, 0, 0, kA}, 4, "a pair's glyph stands at its first unit"},
      {"Plain.ttf", u"A\xD83D", {kA, 0}, 1, "half a pair"},
      {"Plain.ttf", u"A\xFE0F", {kA, 0}, 2, "an unknown selector does not count as unmapped"},
      {"Variants.ttf", u"A\xFE00", {kB, kDeleted}, 2, "a variant with a glyph of its own"},
      {"Variants.ttf",
       u"A\xFE01x\xFE01",
       {kA, kDeleted, kX, 0},
       4,
       "a variant that is the usual glyph; an unknown pair"},
      {"Variants.ttf", u"A\xFE0F", {kA, 0}, 2, "a selector with a glyph is no pair"},
      {"Variants.ttf", u"\xFE0F", {kX}, 1, "a selector by itself"},
      {"Variants.ttf", u"😀\xDB40\xDD00", {kA, 0, kDeleted, 0}, 4, "a selector of two units"},
      {"Formats.ttf", u"ABäb", {kA, kB, kX, 0}, 3, "an old encoding"},
  };
  for (const auto& [file, text, expected, count, why] : cases) {
    SCOPED_TRACE(why);
    // No case expects 77, so a unit that is left unwritten shows up.
    std::vector<uint16_t> glyphs(text.size(), 77);
    EXPECT_EQ(FRFontGetGlyphsForCharacters(Font(file)->parserFont, text.data(), glyphs.data(),
                                           PLIndex(text.size())),
              count);
    EXPECT_EQ(glyphs, expected);
  }
}

TEST(CharacterMap, GoesBothWays) {
  const auto font = Font("Plain.ttf");
  char16_t units[8];
  EXPECT_EQ(DRFontGetMaxUnichars(font), 2);
  // The result counts units, so 2 means two characters here, but a single one in two halves for
  // kSmile below.
  ASSERT_EQ(DRFontGetUnicharsForGlyph(font, kA, units), 2);
  EXPECT_EQ(std::u16string(units, 2), u"AΑ") << "Latin, then Greek";
  ASSERT_EQ(DRFontGetUnicharsForGlyph(font, kSmile, units), 2);
  EXPECT_EQ(std::u16string(units, 2), u"😀");
  EXPECT_EQ(DRFontGetUnicharsForGlyph(font, 999, units), 0);
  const auto set = DRFontCopyCharacterSet(font);
  EXPECT_EQ(set->count(), 6);
  EXPECT_TRUE(set->contains(0x1F600));

  EXPECT_EQ(DRFontGetGlyphWithGlyphName(font, PLSTR("smile")), kSmile);
  EXPECT_EQ(DRFontGetGlyphWithGlyphName(font, PLSTR("frown")), 0);
  EXPECT_TRUE(PLEqual(DRFontCopyGlyphNameForGlyph(font, kB), PLSTR("B")));
  EXPECT_FALSE(DRFontCopyGlyphNameForGlyph(font, 999));
}

TEST(CharacterMap, TheFontOfLastResortShowsEverything) {
  static constexpr uint8_t kTailguard[] = {
#include "discovery/Tailguard.inc"
  };
  const auto fonts = DRFontCreateFontsFromData(PLData::Copy(std::as_bytes(std::span(kTailguard))));
  ASSERT_EQ(fonts.size(), 1u);
  EXPECT_TRUE(PLEqual(fonts[0]->postScriptName, PLSTR("Tailguard")));
  // 0x110000 is the number of all code points, from 0 to 0x10FFFF.
  EXPECT_EQ(DRFontCopyCharacterSet(fonts[0])->count(), 0x110000);
  uint16_t box = 0;
  FRFontGetGlyphsForCharacterRange(fonts[0]->parserFont, 0x10FFFF, 1, &box);
  EXPECT_EQ(FRFontGetGlyphIdealBounds(fonts[0]->parserFont, box), (DRRect{{50, 0}, {500, 700}}));
}

// Subtables as the format describes them; each maps 'A' to 1, 'B' to 2 and 'C' to 4.
TEST(CharacterMap, ReadsEveryFormat) {
  // Font tables are big-endian, so each word is stored with its high byte first.
  const auto bytes = [](std::initializer_list<unsigned> words) {
    std::vector<std::byte> data;
    for (unsigned word : words) data.insert(data.end(), {std::byte(word >> 8), std::byte(word & 0xFF)});
    return data;
  };
  // Format 0 is a header of 6 bytes and one byte for each of 256 codes, 262 in all. The glyph of a
  // code is therefore at 6 plus the code.
  std::vector<std::byte> singles = bytes({0, 262, 0});
  singles.resize(262);
  singles[6 + 'A'] = std::byte{1}, singles[6 + 'B'] = std::byte{2}, singles[6 + 'C'] = std::byte{4};
  std::vector<std::byte> mixed = bytes({2, 0, 0});
  // The 256 keys of two bytes stay zero, so every code uses the one subheader that follows.
  mixed.resize(6 + 512);
  const auto header = bytes({'A', 3, 0, 2, 1, 2, 4});
  mixed.insert(mixed.end(), header.begin(), header.end());
  // In format 4, A and B get their glyphs by a delta alone: 'A' + (0x10000 - 'A' + 1) is 1 in 16
  // bits. C goes through the glyph array, where its range offset of 4 bytes leads to the 3 at the
  // end, and its delta of 1 makes that 4.
  const std::vector<std::byte> subtables[] = {
      singles,
      mixed,
      bytes(
          {4, 0, 0, 6, 0, 0, 0, 'B', 'C', 0xFFFF, 0, 'A', 'C', 0xFFFF, 0x10000 - 'A' + 1, 1, 1, 0, 4, 0, 3}),
      bytes({6, 0, 0, 'A', 3, 1, 2, 4}),
      bytes({10, 0, 0, 0, 0, 0, 0, 'A', 0, 3, 1, 2, 4}),
      bytes({12, 0, 0, 0, 0, 0, 0, 2, 0, 'A', 0, 'B', 0, 1, 0, 'C', 0, 'C', 0, 4}),
      bytes({13, 0, 0, 0, 0, 0, 0, 3, 0, 'A', 0, 'A', 0, 1, 0, 'B', 0, 'B', 0, 2, 0, 'C', 0, 'F', 0, 4}),
  };
  for (const auto& subtable : subtables) {
    SCOPED_TRACE(testing::Message() << "format " << int(subtable[1]));
    const auto codes = CharacterCodes::Read(TableView(subtable));
    ASSERT_TRUE(codes);
    // '@' and 'G' lie just outside the mapped codes. 'D' would not do for the upper side, as the
    // last group of format 13 gives C to F the same glyph.
    EXPECT_THAT((std::vector{codes->glyph('@'), codes->glyph('A'), codes->glyph('B'), codes->glyph('C'),
                             codes->glyph('G')}),
                ElementsAre(0, 1, 2, 4, 0));
  }
}

TEST(CharacterMap, KnowsTheTurkishVariantOfTheRomanEncoding) {
  constexpr int kCode = 0xDA;
  // The same code 0xDA stands for the fraction slash by default and for a G with breve in Turkish,
  // language 18. A reader that ignored the language would miss one of the two.
  for (const auto& [language, character] : {std::pair(0, u'\u2044'), {18, u'\u011E'}}) {
    const auto table =
        TableWriter().u16({0, 1, 1, 0}).offset32(TableWriter().u16({6, 12, language, kCode, 1, 2}));
    uint16_t glyph = 0;
    FixtureFace("Plain.ttf", {{Tag("cmap"), BytesOf(table)}})->GetGlyphsForCharacters(&character, &glyph, 1);
    EXPECT_EQ(glyph, 2) << language;
  }
}

}  // namespace
