/*
 * Lets four threads race to fill one member, then checks that a maker that yields null is asked
 * just once.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "platform/plinth/PLNumber.h"
#include "platform/plinth/TPublished.h"

namespace {

TEST(Published, ThreadsAgreeOnOneValueAndTheOthersAreGivenUp) {
  for (int round = 0; round < 50; ++round) {
    TPublished<TPLRef<PLNumber>> member;
    TPLRef<PLNumber> made[4];
    const PLNumber* seen[4];
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
      made[i] = PLNumber::Make(i);
      threads.emplace_back([&, i] { seen[i] = member.get([&] { return made[i]; }); });
    }
    for (auto& thread : threads) thread.join();
    for (int i = 0; i < 4; ++i) {
      EXPECT_EQ(seen[i], member.get());
      // The array keeps one reference to each number. The winner has a second one in the member,
      // and the losers must have lost theirs.
      EXPECT_EQ(PLGetRetainCount(made[i]), made[i] == member.get() ? 2 : 1);
    }
  }
}

TEST(Published, RemembersThatThereIsNone) {
  TPublished<std::unique_ptr<int>> member;
  int asked = 0;
  // Counts its calls, so asking again after null would show.
  const auto make = [&] { return ++asked, std::unique_ptr<int>(); };
  EXPECT_FALSE(member.isPublished());
  EXPECT_EQ(member.get(make), nullptr);
  EXPECT_EQ(member.get(make), nullptr);
  EXPECT_EQ(asked, 1);
}

}  // namespace
