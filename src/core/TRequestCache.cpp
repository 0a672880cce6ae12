/*
 * Looks up and stores answers to font requests in the calling thread's cache, where a hit needs
 * the same word, the same comparator and an equal request.
 */
#include "core/TRequestCache.h"

bool TRequestCache::CopyResultForRequest(PLTypeRef request, uint64_t word, TPLRef<const PLObject>& result,
                                         PLComparatorFunction compare) const {
  const TRequestCacheNode* const node = cache().Find([&](const TRequestCacheNode& node) {
    return node.word == word && node.compare == compare && PLEqual(node.request, request);
  });
  // A miss and a remembered null both leave result null; only the returned bool tells them apart.
  result = node ? node->result : nullptr;
  return node;
}

void TRequestCache::AddResultForRequest(PLTypeRef request, PLTypeRef result, uint64_t word,
                                        PLComparatorFunction compare) const {
  cache().Add({PLShare(PLObjectOf(request)), word, compare, PLShare(PLObjectOf(result))});
}
