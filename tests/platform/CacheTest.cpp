/*
 * Checks a cache that holds values up to a total cost: which of them make way for a new one, and
 * whether values may call back into the cache while they are freed, also when several threads
 * share it.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "platform/bedrock/KXCache.h"
#include "platform/plinth/PLNumber.h"

namespace {

TEST(Cache, TheLeastRecentlyUsedValuesGoFirst) {
  KXCache cache("test", 10);
  // Three values of cost 3 take 9 of the 10. Reading 0 makes 1 the oldest, and the cost of 4 below
  // then drives out only 1, since 9 - 3 + 4 is exactly 10.
  for (int key = 0; key < 3; ++key) cache.set(PLNumber::Make(key), PLNumber::Make(key * 100), 3);
  EXPECT_TRUE(PLEqual(cache.value(PLNumber::Make(0)), PLNumber::Make(0)));
  cache.set(PLNumber::Make(3), kPLNull, 4);
  EXPECT_TRUE(cache.value(PLNumber::Make(0)));
  EXPECT_FALSE(cache.value(PLNumber::Make(1)));
  EXPECT_TRUE(cache.value(PLNumber::Make(2)));

  cache.set(PLNumber::Make(2), kPLNull, 11);
  EXPECT_FALSE(cache.value(PLNumber::Make(2))) << "too large to keep, and the old value is stale";
  EXPECT_TRUE(cache.value(PLNumber::Make(0))) << "one that is too large drives out no other";
  cache.remove(PLNumber::Make(0));
  cache.set(PLNumber::Make(4), kPLNull, 6);
  EXPECT_TRUE(cache.value(PLNumber::Make(3))) << "removed values make room";
  cache.removeAll();
  EXPECT_FALSE(cache.value(PLNumber::Make(3)));
}

// Comes back to the cache when it is freed.
struct Returning final : PLTyped<Returning> {
  static constexpr PLType kType{"Returning"};
  explicit Returning(KXCache& cache) : cache(cache) {}
  // A cache that freed its values while holding a plain mutex would lock itself up here.
  ~Returning() { cache.remove(kPLNull); }
  KXCache& cache;
};

TEST(Cache, FourThreadsShareOne) {
  KXCache cache("test", 50);
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 4; ++thread) {
    threads.emplace_back([&cache, thread] {
      for (int i = 0; i < 5000; ++i) {
        // 7 and 100 share no factor, so each thread passes through all 100 keys and meets the
        // others on the same ones.
        const auto key = PLNumber::Make((i * 7 + thread) % 100);
        if (const auto value = cache.value(key)) {
          EXPECT_NE(PLCast<Returning>(value), nullptr);
        } else {
          cache.set(key, PLMake<Returning>(cache));
        }
        if (i % 1000 == 0) cache.removeAll();
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
