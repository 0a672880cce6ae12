/*
 * Checks that a run delegate keeps its own copy of the callbacks, frees its reference once,
 * accepts known record versions and compares by functions and reference.
 */
#include <gtest/gtest.h>

#include "platform/plinth/PLString.h"
#include "text/TRunDelegate.h"

namespace {

TEST(RunDelegate, HoldsTheReferenceUntilItIsFreed) {
  int freed = 0;
  QLRunDelegateCallbacks callbacks;
  callbacks.dealloc = [](void* count) { ++*static_cast<int*>(count); };
  {
    const auto delegate = PLAdopt(QLRunDelegateCreate(&callbacks, &freed));
    callbacks.dealloc = nullptr;  // the record was copied
    // A second owner of the same delegate. Both go at the end of the block, and the callback must
    // run once, not once for each owner.
    const auto shared = delegate;
    EXPECT_EQ(QLRunDelegateGetRefCon(delegate), &freed);
    EXPECT_EQ(freed, 0);
  }
  EXPECT_EQ(freed, 1);
  // This delegate has no dealloc function, so releasing it must leave the count at 1.
  PLRelease(QLRunDelegateCreate(&callbacks, &freed));
  EXPECT_EQ(freed, 1);
}

TEST(RunDelegate, NeedsARecordOfAKnownVersion) {
  QLRunDelegateCallbacks callbacks{};
  for (const PLIndex version : {-1, 0, 1, 2, 3}) {
    callbacks.version = version;
    EXPECT_EQ(PLAdopt(QLRunDelegateCreate(&callbacks, nullptr)) != nullptr, version >= 0 && version <= 2);
  }
  EXPECT_EQ(QLRunDelegateCreate(nullptr, nullptr), nullptr);
  // An object of another type passed as a delegate yields null instead of being read as one.
  const PLTypeRef other = PLSTR("no delegate");
  EXPECT_EQ(QLRunDelegateGetRefCon(static_cast<QLRunDelegateRef>(other)), nullptr);
}

TEST(RunDelegate, EqualsOneWithTheSameFunctionsAndReference) {
  // Only the addresses matter, so neither variable needs a value.
  int picture, other;
  QLRunDelegateCallbacks callbacks, wider;
  wider.getWidth = [](void*) { return 20.0; };
  const auto delegate = PLAdopt(QLRunDelegateCreate(&callbacks, &picture));
  const struct {
    const QLRunDelegateCallbacks& callbacks;
    void* refCon;
    bool isEqual;
  } cases[] = {{callbacks, &picture, true}, {callbacks, &other, false}, {wider, &picture, false}};
  for (const auto& [functions, refCon, isEqual] : cases) {
    const auto second = PLAdopt(QLRunDelegateCreate(&functions, refCon));
    EXPECT_EQ(PLEqual(delegate, second), isEqual);
    // Hashes must agree for equal delegates; for unequal ones nothing is demanded.
    EXPECT_TRUE(!isEqual || PLHash(delegate) == PLHash(second));
  }
}

}  // namespace
