/*
 * Collects values for ranges of glyphs in a builder and checks the words of the lookup table
 * written from it. A later range replaces an earlier one, and glyphs without a range get the
 * builder's default. The layout follows from the room that the ranges need and from the reach of
 * 16-bit offsets.
 */
#include <gmock/gmock.h>

#include "faces/tables/LookupTableWriter.h"
#include "faces/tables/TVXTLookupTable.h"

namespace {

TEST(LookupTableWriter, WritesTheSmallestFormat) {
  // For glyphs 2 to 10, a trimmed array takes 3 + 9 words and one segment with its closing unit 6
  // + 3 + 3, so both need 12.
  const struct {
    std::vector<std::array<uint16_t, 3>> ranges;  // first, last, value
    std::vector<int> words;
    const char* why;
  } cases[] = {
      {{}, {8, 0xFFFF, 0}, "no glyph"},
      {{{12, 12, 9}, {10, 10, 5}, {12, 12, 6}}, {8, 10, 3, 5, 1, 6}, "the default fills a gap"},
      {{{2, 10, 5}}, {2, 6, 1, 6, 0, 0, 10, 2, 5, 0xFFFF, 0xFFFF, 1}, "segments win a tie"},
      {{{1, 1, 5}, {2, 2, 6}, {3, 3, 7}, {50, 50, 8}, {51, 51, 9}, {90, 90, 3}},
       {4, 6, 3, 12, 1, 6, 3, 1, 36, 51, 50, 42, 90, 90, 46, 0xFFFF, 0xFFFF, 1, 5, 6, 7, 8, 9, 3},
       "segments with arrays"},
  };
  for (const auto& c : cases) {
    const LKTOwner builder(NewLKTHandle(100, 1));
    for (const auto& [first, last, value] : c.ranges)
      EXPECT_TRUE(LKTAddRange(builder.get(), first, last, value));
    // The builder has 100 glyphs, so glyph 100 is one past the last.
    EXPECT_FALSE(LKTAddRange(builder.get(), 99, 100, 7));
    const auto data = LKTCreateLookupTable(builder.get());
    const auto words = TableView(data.get()).arrayThatFits<BE16>(0, SIZE_MAX);
    EXPECT_EQ(std::vector<int>(words.begin(), words.end()), c.words) << c.why;
  }
}

TEST(LookupTableWriter, KeepsClearOfOffsetsBeyondSixteenBits) {
  const LKTOwner builder(NewLKTHandle(65'535, 0));
  // The values differ from glyph to glyph and fill 80,000 bytes as an array, so the array of a
  // second segment would start beyond 65,535.
  for (uint16_t glyph = 0; glyph < 40'000; ++glyph) LKTAddRange(builder.get(), glyph, glyph, glyph);
  LKTAddRange(builder.get(), 60'000, 60'000, 7);
  // Glyph 0 has the value 0, which is also the default; the flag tells it from a glyph that was
  // never set.
  EXPECT_EQ(LKTGetValue(builder.get(), 0), kLKTPresent);
  EXPECT_EQ(LKTGetValue(builder.get(), 50'000), 0u);
  const auto data = LKTCreateLookupTable(builder.get());
  EXPECT_EQ(TVXTLookupTable(data.get()).ValueForGlyph(60'000).u16(0), 7);
}

}  // namespace
