// A cache of objects for the whole process, which may forget them at any time.
#pragma once

#include "platform/bedrock/KXCache.h"

class TPurgeableCache {
 public:
  // No signal of the system tells when memory is short, so the cache never grows beyond a cost.
  static constexpr size_t kCostLimit = 4096;

  explicit TPurgeableCache(const char* name, size_t costLimit = kCostLimit)
      : fCache(PLMake<KXCache>(name, costLimit)) {}

  TPLRef<const PLObject> RetainedValueForKey(PLTypeRef key) const { return fCache->value(key); }
  KXCache* operator->() const { return fCache; }

 private:
  TPLRef<KXCache> fCache;
};
