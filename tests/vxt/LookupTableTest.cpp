/*
 * Builds small lookup tables word by word and reads them through TVXTLookupTable. Well-formed ones
 * have to give the value of a glyph or nothing; damaged ones have to be invalid and give nothing
 * for any glyph asked.
 */
#include <gmock/gmock.h>

#include "fonts/tables/TVXTLookupTable.h"
#include "support/TableWriter.h"

namespace {

constexpr int kMissing = -1;

TEST(LookupTable, MapsGlyphsInEveryFormat) {
  struct Case {
    TableWriter table;
    std::vector<std::pair<uint16_t, int>> values;
    const char* why;
  };
  // The first word is the format. In the table with arrays, the segment covers glyphs 10 to 12 and
  // its values start at byte 18: 5 for glyph 10, 6 for glyph 11, and nothing left for 12.
  const Case cases[] = {
      {TableWriter().u16({0, 7}), {{0, 7}, {1, kMissing}}, "an array"},
      {TableWriter().u16({2, 6, 2, 9, 9, 9, 20, 10, 5, 0xFFFF, 0xFFFF, 0}),
       {{9, kMissing}, {10, 5}, {20, 5}, {21, kMissing}, {0xFFFF, kMissing}},
       "ranges, whatever the hints for searching say"},
      {TableWriter().u16({4, 6, 1, 0, 0, 0, 12, 10, 18, 5, 6}),
       {{9, kMissing}, {10, 5}, {11, 6}, {12, kMissing}},
       "ranges with arrays, the last of which is cut off"},
      {TableWriter().u16({6, 4, 2, 0, 0, 0, 3, 5, 8, 6}),
       {{3, 5}, {4, kMissing}, {8, 6}, {9, kMissing}},
       "single glyphs"},
      {TableWriter().u16({8, 3, 2, 5, 6}), {{2, kMissing}, {3, 5}, {4, 6}, {5, kMissing}}, "a trimmed array"},
      {TableWriter().u16({10, 4, 3, 2, 0, 5, 0, 6}),
       {{2, kMissing}, {3, 5}, {4, 6}, {5, kMissing}},
       "one with wide values"},
      {TableWriter().u16({8, 3, 0}), {{3, kMissing}}, "nothing"},
      {TableWriter().u16({6, 2, 1, 0, 0, 0, 3}), {{3, kMissing}}, "units without room for a value"},
  };
  for (const Case& c : cases) {
    const auto bytes = c.table.bytes();
    const TVXTLookupTable table{TableView(bytes)};
    EXPECT_TRUE(table.IsValid()) << c.why;
    for (const auto& [glyph, expected] : c.values) {
      int value = kMissing;
      // Reading the last two bytes suits both widths: a wide value such as 0, 5 has its low half
      // there.
      if (const TableView found = table.ValueForGlyph(glyph)) value = found.u16(found.size() - 2);
      EXPECT_EQ(value, expected) << c.why << ", glyph " << glyph;
    }
  }
}

TEST(LookupTable, IsRejectedWhenItDoesNotFit) {
  // Among these are unknown formats, counts larger than the data, a first glyph of 0xFFFF with two
  // values, and values of size 0.
  const TableWriter damaged[] = {
      TableWriter(),
      TableWriter().u16({1, 7}),
      TableWriter().u16({12, 7}),
      TableWriter().u16({2, 6, 2, 0, 0, 0, 20, 10, 5}),
      TableWriter().u16({8, 3, 2, 5}),
      TableWriter().u16({8, 0xFFFF, 2, 5, 6}),
      TableWriter().u16({10, 0, 3, 2, 5, 6}),
  };
  for (const TableWriter& writer : damaged) {
    const auto bytes = writer.bytes();
    const TVXTLookupTable table{TableView(bytes)};
    EXPECT_FALSE(table.IsValid());
    EXPECT_FALSE(table.ValueForGlyph(0));
  }
  EXPECT_FALSE(TVXTLookupTable().ValueForGlyph(0));
}

}  // namespace
