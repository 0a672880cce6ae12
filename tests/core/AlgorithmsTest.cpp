/*
 * Checks small helpers on inputs at their edges: a search for the neighbours of a value, insertion
 * in order, an array that stores repeated blocks once and a question about the remaining stack.
 * Expected values are literal or kept beside the input, and random input has a fixed seed, so each
 * run is the same.
 */
#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "core/Algorithms.h"
#include "core/TCompactArray.h"
#include "core/ThreadStack.h"

namespace {

TEST(Algorithms, FindTheEntriesAroundAValue) {
  // A value within 0.01 of an entry counts as that entry, so 1.995 gives index 1 twice while 1.5
  // gives 0 and 1. Beyond the ends both indexes are the nearest end; NAN gives the first.
  const double table[] = {1, 2, 4};
  const struct {
    double value;
    int lower, upper;
  } cases[] = {{0.5, 0, 0},   {NAN, 0, 0}, {1.001, 0, 0}, {1.5, 0, 1}, {1.995, 1, 1},
               {2.001, 1, 1}, {3, 1, 2},   {3.995, 2, 2}, {4, 2, 2},   {9, 2, 2}};
  for (const auto& [value, lower, upper] : cases) {
    EXPECT_EQ(IndexesBracketing(table, value, 0.01), std::pair(uint16_t(lower), uint16_t(upper))) << value;
  }
  EXPECT_EQ(IndexesBracketing(std::vector<float>{3}, 5, 0), std::pair(uint16_t(0), uint16_t(0)));
}

TEST(Algorithms, KeepAVectorSorted) {
  TInlineVector<uint16_t, 30> vector{1, 5, 9};
  STL::insert_sorted(vector, 5);
  EXPECT_EQ(vector, (TInlineVector<uint16_t, 30>{1, 5, 5, 9}));
}

TEST(CompactArray, StoresEqualStretchesOnceAndGivesEveryValueBack) {
  std::mt19937 random(3);
  std::array<uint32_t, 256> page{};
  TCompactArray<uint16_t> compact;
  compact.assign(page);
  // Zeros alone need one block of 8.
  EXPECT_EQ(compact.storedCount(), 8u);

  for (size_t i = 0; i < 16; ++i) page[i] = uint32_t(i % 8 + 1);  // two equal blocks, then zeros
  compact.assign(page);
  EXPECT_EQ(compact.storedCount(), 16u);

  // With 70000 kinds some values exceed 16 bits, of which the array keeps the low ones; hence the
  // cast below.
  for (const uint32_t kinds : {2u, 5u, 70000u}) {
    for (auto& value : page) value = random() % kinds;
    compact.assign(page);
    for (size_t i = 0; i < page.size(); ++i) ASSERT_EQ(compact[i], uint16_t(page[i]));
  }
  EXPECT_EQ(compact.storedCount(), 256u) << "nothing repeats";
}

TEST(ThreadStack, KnowsHowMuchIsLeft) {
  // Runs on two threads, as each has a stack with bounds of its own. 2 to the power of 40 bytes is
  // more than either has.
  const auto check = [] {
    EXPECT_TRUE(StackHasAvailable(32768));
    EXPECT_FALSE(StackHasAvailable(size_t(1) << 40));
  };
  check();
  std::thread(check).join();
}

}  // namespace
