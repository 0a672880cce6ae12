/*
 * Feeds handmade lookup tables, which map glyphs to values, to their reader and checks the values
 * of single glyphs, the list of ranges and the refusal of tables that do not fit. A table's first
 * word is its format, on which the layout of the rest depends. A valid table may still lack
 * values: a segment whose array is cut off costs some glyphs their value but does not make the
 * table invalid.
 */
#include <gmock/gmock.h>

#include "faces/tables/TVXTLookupTable.h"
#include "support/TableWriter.h"

namespace {

constexpr int kMissing = -1;

TEST(LookupTable, MapsGlyphsInEveryFormat) {
  struct Case {
    TableWriter table;
    std::vector<std::pair<uint16_t, int>> values;
    const char* why;
  };
  // In the format 4 case, glyphs 10 to 12 have their values at byte 18, where only 5 and 6 are
  // left, so 12 has none. With units out of order, 9 comes first and is found, while the walk for
  // 4 ends there because 9 is already greater; halving the units would miss 9.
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
      {TableWriter().u16({10, 1, 3, 2, 0x0506}), {{3, 5}, {4, 6}, {5, kMissing}}, "one with narrow values"},
      {TableWriter().u16({6, 4, 3, 0, 0, 0, 9, 1, 3, 2, 4, 3}),
       {{4, kMissing}, {9, 1}},
       "units out of order are walked"},
      {TableWriter().u16({2, 0, 1, 0, 0, 0}), {{0, kMissing}}, "units of no size"},
      {TableWriter().u16({8, 3, 0}), {{3, kMissing}}, "nothing"},
      {TableWriter().u16({6, 2, 1, 0, 0, 0, 3}), {{3, kMissing}}, "units without room for a value"},
  };
  for (const Case& c : cases) {
    const auto bytes = c.table.bytes();
    TVXTLookupTable table{TableView(bytes)};
    EXPECT_TRUE(table.IsValid()) << c.why;
    // The preparation runs after a pass, so the first pass searches without it and the second with
    // it, and both must agree.
    for (int pass = 0; pass < 2; ++pass, table.PrepareSearches()) {
      for (const auto& [glyph, expected] : c.values) {
        const auto value = table.NumberForGlyph(glyph);
        EXPECT_EQ(value ? *value : kMissing, expected) << c.why << ", glyph " << glyph;
      }
    }
  }
}

TEST(LookupTable, ListsItsRanges) {
  // The second segment in format 4 needs 11 values at byte 24, where 2 are left, so it is skipped
  // whole. The closing 0xFFFF unit is listed, although looking up that glyph finds nothing.
  const std::pair<TableWriter, const char*> cases[] = {
      {TableWriter().u16({0, 7, 8}), "0-0:7 1-1:8 "},
      {TableWriter().u16({2, 6, 2, 0, 0, 0, 20, 10, 5, 0xFFFF, 0xFFFF, 0}), "10-20:5 65535-65535:0 "},
      {TableWriter().u16({4, 6, 2, 0, 0, 0, 11, 10, 24, 30, 20, 24, 5, 6}), "10-10:5 11-11:6 "},
      {TableWriter().u16({6, 4, 2, 0, 0, 0, 3, 5, 8, 6}), "3-3:5 8-8:6 "},
      {TableWriter().u16({8, 0xFFFE, 2, 5, 6}), "65534-65534:5 65535-65535:6 "},
      {TableWriter().u16({10, 2, 3, 1, 5}), "can't"},
  };
  for (const auto& [writer, expected] : cases) {
    const auto bytes = writer.bytes();
    std::ostringstream ranges;
    const auto add = [&](int first, int last, int value) {
      ranges << first << '-' << last << ':' << value << ' ';
    };
    if (!TVXTLookupTable(TableView(bytes)).Iterate(add)) ranges << "can't";
    EXPECT_EQ(ranges.str(), expected);
  }
}

TEST(LookupTable, IsRejectedWhenItDoesNotFit) {
  // Some announce two units or values and hold one; a trimmed array of two from 0xFFFF would run
  // past the last glyph number. A unit size of 0 is refused in format 10, though format 2 gets by
  // with it.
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
