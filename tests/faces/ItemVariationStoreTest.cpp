/*
 * Builds small variation stores in memory and checks the number that comes out for a place on the
 * axes. A region turns the coordinate into a scalar from 0 to 1, and the store adds up the item's
 * deltas, each times the scalar of its region. At the end a device table inside a parent table
 * names the delta, and GDEF supplies the store.
 */
#include <gtest/gtest.h>

#include "faces/tables/GDEF.h"
#include "support/TableWriter.h"

using namespace OTL;

namespace {

constexpr int kOne = 0x4000;  // 1.0 as a 2.14 number

// One axis with two regions, each full at one end of it, and deltas of 100 and -8 for the only item.
TableWriter MakeStore(int wordCount = 1) {
  // With one wide delta, 100 takes a 16-bit word and -8 the single byte 0xF8; the 00 after it only
  // fills up the word.
  return TableWriter()
      .u16({1})
      .offset32(TableWriter().u16({1, 2, 0, kOne, kOne, -kOne, -kOne, 0}))
      .u16({1})
      .offset32(TableWriter().u16({1, wordCount, 2, 0, 1, 100}).u16({0xF800}));
}

}  // namespace

TEST(ItemVariationStore, RegionsCountByTheirDistanceFromThePeak) {
  struct Case {
    int start, peak, end, coordinate;
    double scalar;
    const char* why;
  };
  const Case cases[] = {
      {-kOne, -kOne / 2, 0, -kOne / 4, 0.5, "half way down"},
      {0, kOne, kOne, 0, 0, "at the start"},
      {0, kOne, kOne, kOne * 3 / 4, 0.75, "on the way up"},
      {0, kOne / 2, kOne, kOne / 2, 1, "at the peak"},
      {0, kOne / 4, kOne / 2, kOne, 0, "outside"},
      {-kOne / 2, kOne / 2, kOne, -kOne, 1, "a region on both sides of 0 says nothing"},
      {kOne, kOne / 2, 0, 0, 1, "nor does one in disorder"},
  };
  for (const Case& c : cases) {
    const auto bytes = TableWriter().u16({c.start, c.peak, c.end}).bytes();
    const auto& region = *TableView(bytes).record<ItemVariationStore::RegionAxisCoordinates>();
    EXPECT_DOUBLE_EQ(region.ComputeScalar(int16_t(c.coordinate)), c.scalar) << c.why;
  }
}

TEST(ItemVariationStore, AddsUpTheDeltasOfAllRegions) {
  const auto bytes = MakeStore().bytes();
  ItemVariationStore store;
  ASSERT_TRUE(store.Initialize(TableView(bytes)));
  const int16_t half[] = {kOne / 2}, low[] = {-kOne};
  EXPECT_DOUBLE_EQ(store.ValueForDeltaSet(0, 0, half), 50);
  EXPECT_DOUBLE_EQ(store.ValueForDeltaSet(0, 0, low), -8);
  // Scalars passed in take the place of those worked out from the coordinates: 2 * 100 + 1 * -8 =
  // 192.
  const double scalars[] = {2, 1};
  EXPECT_DOUBLE_EQ(store.ValueForDeltaSet(0, 0, half, scalars), 192);
  EXPECT_EQ(store.ValueForDeltaSet(0, 1, half), 0) << "no such item";
  EXPECT_EQ(store.ValueForDeltaSet(1, 0, half), 0) << "no such data";
  EXPECT_EQ(store.ValueForDeltaSet(0xFFFF, 0xFFFF, half), 0) << "no variation";

  const auto tooWide = MakeStore(3).bytes();
  ASSERT_TRUE(store.Initialize(TableView(tooWide)));
  EXPECT_EQ(store.ValueForDeltaSet(0, 0, half), 0) << "more wide deltas than regions";
  // The header takes 12 bytes and the list of regions 16, so 24 bytes cannot hold both.
  EXPECT_FALSE(store.Initialize(TableView(tooWide).part(0, 24))) << "regions that do not fit";
}

TEST(ItemVariationStore, DeviceTablesNameADelta) {
  const auto gdef = TableWriter().u16({1, 3, 0, 0, 0, 0, 0}).offset32(MakeStore()).bytes();
  // Three words make a device table. Those at byte 2 are 0, 0 and 0x8000, which marks a reference
  // to item 0 of data 0; those at byte 8 end in 1, a format with corrections in pixels.
  const auto parent = TableWriter().u16({0, 0, 0, 0x8000, 0, 0, 1}).bytes();
  const int16_t coordinates[] = {kOne};
  const GDEF table{TableView(gdef)};
  EXPECT_DOUBLE_EQ(table.Variations().ValueForDevice(TableView(parent), 2, coordinates), 100);
  EXPECT_EQ(table.Variations().ValueForDevice(TableView(parent), 8, coordinates), 0) << "a table for pixels";
  EXPECT_EQ(table.Variations().ValueForDevice(TableView(parent), 0, coordinates), 0);
  EXPECT_EQ(table.Variations().ValueForDevice(TableView(parent), 2, {}), 0) << "a font without axes";
}
