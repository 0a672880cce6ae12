// The calling thread's last answers to requests for fonts.
#pragma once

#include "core/Containers.h"
#include "core/TPerThreadLRUCache.h"

struct TRequestCacheNode {
  TPLRef<const PLObject> request;
  uint64_t word = 0;                       // options of the request
  PLComparatorFunction compare = nullptr;  // the order that was asked for
  TPLRef<const PLObject> result;
};

class TRequestCache : public TPerThreadLRUCache<TRequestCacheNode, ThreadSpecificKey::RequestCache, 16> {
 public:
  // True when the request was made before, even if its answer was null.
  bool CopyResultForRequest(PLTypeRef request, uint64_t word, TPLRef<const PLObject>& result,
                            PLComparatorFunction compare) const;
  void AddResultForRequest(PLTypeRef request, PLTypeRef result, uint64_t word,
                           PLComparatorFunction compare) const;
  void RemoveAll() const { cache().RemoveAll(); }
};
