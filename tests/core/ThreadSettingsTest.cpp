/*
 * Tests the settings that each thread holds for itself and the cache of answered requests. A
 * setting's swap function stores a value and returns the one it replaced, so the first test can
 * follow a chain of swaps and then try the same function on a second thread. The cache tests
 * mostly go through short-lived TRequestCache objects: what one stores another finds, because the
 * entries belong to the thread and not to the object. They cover the order of eviction, the parts
 * that make up a key, and the two events that empty the cache, a locale change and the end of the
 * thread.
 */
#include <gtest/gtest.h>
#include <quillet/Quillet.h>

#include <cmath>
#include <thread>

#include "core/TRequestCache.h"
#include "core/ThreadSettings.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLNumber.h"

namespace {

TEST(ThreadSettings, GiveBackWhatTheyReplace) {
  const struct {
    double (*swap)(double);
    double (*read)();
    std::vector<std::pair<double, double>> steps;  // set this, then this is read
    // What a thread reads before it has set anything, so also what its first swap must return.
    double byDefault;
  } settings[] = {
      {QLFontSwapDefaultSize, PerThreadSize, {{0, 0}, {12, 12}, {-3.5, -3.5}, {12, 12}}, 12},
      {QLSwapLineBreakEpsilon,
       LineBreakEpsilon,
       {{0.0002, 0.0002}, {0.001, 0.001}, {0, 0}, {0.0002, 0.0002}},
       0.0002},
      {QLFontSwapDefaultLineHeightAdjustment, DefaultLineHeightAdjustment, {{0.5, 0.5}, {0, 0.2}}, 0.2},
  };
  for (const auto& [swap, read, steps, byDefault] : settings) {
    double last = byDefault;
    // In the third row setting 0 reads back as 0.2: zero brings back the default there, while in
    // the other rows it is a value like any other.
    for (const auto& [set, seen] : steps) {
      EXPECT_EQ(swap(set), last);
      EXPECT_EQ(read(), seen);
      last = seen;
    }
    // 77 is no row's default, so the other thread would show it if the setting were shared.
    swap(77);
    double elsewhere = 0;
    std::thread([&elsewhere, swap = swap] { elsewhere = swap(1); }).join();
    EXPECT_EQ(elsewhere, byDefault) << "a thread's settings are its own";
    // Still 77 here, so the other thread's swap(1) did not reach this one. It also puts the
    // default back for later tests on this thread.
    EXPECT_EQ(swap(byDefault), 77);
  }
  EXPECT_EQ(QLFontSwapEmojiPolicy(kQLEmojiPolicyEmoji), kQLEmojiPolicyDefault);
  EXPECT_EQ(QLFontSwapEmojiPolicy(kQLEmojiPolicyDefault), kQLEmojiPolicyEmoji);
  EXPECT_FALSE(_QLSwapAllDescriptorsFallbackDisabled(true));
  EXPECT_TRUE(_QLSwapAllDescriptorsFallbackDisabled(false));
  EXPECT_EQ(QLGetQuilletVersion(), 0x000D0000u);
}

// A hit counts as a use and moves the entry away from eviction, so asking changes what is
// forgotten next.
bool IsCached(int request) {
  TPLRef<const PLObject> result;
  return TRequestCache().CopyResultForRequest(PLNumber::Make(request), 0, result, nullptr);
}
void Cache(int request) {
  TRequestCache().AddResultForRequest(PLNumber::Make(request), PLNumber::Make(-request), 0, nullptr);
}

TEST(RequestCache, ForgetsWhatWasUsedLongestAgo) {
  // The cache holds 16 entries, so the 17th pushes out 1. Asking for 2 then makes it the latest
  // used, and 18 pushes out 3 instead.
  for (int i = 1; i <= 17; ++i) Cache(i);
  EXPECT_FALSE(IsCached(1));
  EXPECT_TRUE(IsCached(2));
  Cache(18);
  EXPECT_TRUE(IsCached(2));
  EXPECT_FALSE(IsCached(3));
  for (int i = 4; i <= 18; ++i) EXPECT_TRUE(IsCached(i)) << i;
}

// Only its address matters: it is part of the key, and a lookup with a null function must miss.
int Compare(PLTypeRef, PLTypeRef, void*) { return 0; }

TEST(RequestCache, KnowsARequestByAllItsPartsAndANullAnswerAsAnAnswer) {
  const TRequestCache cache;
  // Starts with a value to show that a miss clears the result.
  TPLRef<const PLObject> result = PLShare(PLSTR("old"));
  EXPECT_FALSE(cache.CopyResultForRequest(nullptr, 0, result, nullptr)) << "an empty cache answers nothing";
  EXPECT_EQ(result, nullptr);
  cache.AddResultForRequest(PLSTR("Sans"), PLSTR("yes"), 8, Compare);
  // A null request with a null answer is a valid entry. The returned bool tells a hit from a miss,
  // not the result.
  cache.AddResultForRequest(nullptr, nullptr, 8, Compare);
  EXPECT_FALSE(cache.CopyResultForRequest(PLSTR("Sans"), 9, result, Compare));
  EXPECT_FALSE(cache.CopyResultForRequest(PLSTR("Sans"), 8, result, nullptr));
  // Built separately from the stored key, so the match is by content.
  EXPECT_TRUE(cache.CopyResultForRequest(PLString::MakeASCII("Sans"), 8, result, Compare));
  EXPECT_TRUE(PLEqual(result, PLSTR("yes")));
  EXPECT_TRUE(cache.CopyResultForRequest(nullptr, 8, result, Compare));
  EXPECT_EQ(result, nullptr);
}

TEST(RequestCache, IsEmptyAfterALocaleChangeAndGoneWithItsThread) {
  const auto request = PLNumber::Make(1);
  std::thread([&] {
    const uint32_t before = GetLocaleChangedCount();
    const auto isForgottenAfter = [&](const auto& change) {
      TRequestCache().AddResultForRequest(request, nullptr, 0, nullptr);
      // One reference is the test's and one is the cache's key. The answer is null so that it adds
      // none.
      EXPECT_EQ(PLGetRetainCount(request), 2);
      change();
      EXPECT_FALSE(IsCached(1));
      EXPECT_EQ(PLGetRetainCount(request), 1);
    };
    isForgottenAfter(_QLForceLocaleChange);
    isForgottenAfter([] { PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("ja")})); });
    EXPECT_EQ(GetLocaleChangedCount(), before + 2);
    // Here the number is both key and answer. After the join only the test's own reference may be
    // left.
    TRequestCache().AddResultForRequest(request, request, 0, nullptr);
  }).join();
  EXPECT_EQ(PLGetRetainCount(request), 1);
}

}  // namespace
