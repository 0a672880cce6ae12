#include "discovery/RequestCaching.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "core/Algorithms.h"
#include "discovery/MatchingRequest.h"
#include "platform/system/SerialQueue.h"

constinit const char TDescriptorSource::DoNotCacheKey = 0;

// --- Requests that no font meets, for all threads

namespace {

struct TMissedRequest {
  TPLRef<const PLObject> request;  // a reduced request, or the name of a font
  uint64_t options;
  PLComparison compare;

  friend bool operator==(const TMissedRequest& a, const TMissedRequest& b) {
    return a.options == b.options && a.compare == b.compare && PLEqual(a.request, b.request);
  }
  size_t hash() const { return STL::hash_val(PLHash(request), options, compare); }
};
using MissedRequests = std::unordered_multimap<size_t, TMissedRequest>;  // by hash

// Requests are compared without it: one may hold a descriptor, which looks for its font when it is compared.
constinit std::mutex sMissedRequestCacheLock;

struct MissedRequestCache {
  // Names can come from documents, without end.
  static constexpr size_t kMost = 4096;

  MissedRequests requests;
  uint32_t generation = 0;
};

// The caller holds the lock, and lets go of what is forgotten after it.
MissedRequests& GetMissedRequests(MissedRequests& forgotten) {
  static MissedRequestCache& cache = *new MissedRequestCache;
  const uint32_t generation = TGenerationSeed::Current();
  if (cache.generation != generation || cache.requests.size() >= MissedRequestCache::kMost) {
    cache.requests.swap(forgotten);
    cache.generation = generation;
  }
  return cache.requests;
}

bool HasMissedRequest(const PLObject* request, uint32_t options, PLComparison compare) {
  MissedRequests forgotten;
  const TMissedRequest missed{PLShare(request), options, compare};
  const size_t hash = missed.hash();
  std::vector<TMissedRequest> alike;
  {
    const std::lock_guard lock(sMissedRequestCacheLock);
    const auto [first, end] = GetMissedRequests(forgotten).equal_range(hash);
    for (auto found = first; found != end; ++found) alike.push_back(found->second);
  }
  return std::ranges::count(alike, missed) > 0;
}

void AddMissedRequest(const PLObject* request, uint32_t options, PLComparison compare) {
  MissedRequests forgotten;
  TMissedRequest missed{PLShare(request), options, compare};
  const size_t hash = missed.hash();
  const std::lock_guard lock(sMissedRequestCacheLock);
  GetMissedRequests(forgotten).emplace(hash, std::move(missed));
}

TPLRef<PLURL> FontURLOf(const QLFontDescriptor* descriptor) {
  const TBaseFont* font = BaseFontOf(descriptor);
  return font ? font->CopyFontURL() : nullptr;
}

TPLRef<QLFontDescriptor> DescriptorOfURL(const PLURL* url, uint32_t options) {
  const TDescriptorSource source;
  return source.CopyFontDescriptorWithOptions(source.CopyDescriptorForFontURL(url), options, nullptr);
}

}  // namespace

// --- What a search knows beforehand

TCachedRequest::TCachedRequest(PLTypeRef key, uint32_t options, PLComparison compare)
    : fKey(PLObjectOf(key)),
      fOptions(options),
      fCompare(compare),
      fEnabled(key && !(options & kQLMatchUncached) &&
               !SerialQueue::Specific(&TDescriptorSource::DoNotCacheKey)),
      fGeneration(TGenerationSeed::Current()) {}

// An answer from before a change of the fonts must not pass for one of today.
bool TCachedRequest::isUsable() const { return fEnabled && fGeneration == TGenerationSeed::Current(); }

// Fonts are kept by URL, so that a cache keeps no font alive.
bool TCachedRequest::CopyURLs(TPLRef<const PLObject>& urls) const {
  if (!fEnabled) return false;
  return TRequestCache().CopyResultForRequest(fKey, fOptions, urls, fCompare) ||  // without a lock
         HasMissedRequest(fKey, fOptions, fCompare);
}

bool TCachedRequest::CopyDescriptors(TPLRef<PLArray>& descriptors) const {
  TPLRef<const PLObject> urls;
  if (!CopyURLs(urls)) return false;
  auto found = PLMake<PLMutableArray>();
  const auto add = [&](PLTypeRef url) {
    if (const auto descriptor = DescriptorOfURL(PLCast<PLURL>(url), fOptions))
      found->append(descriptor.get());
  };
  if (const auto* list = PLCast<PLArray>(urls)) {
    for (PLTypeRef url : *list) add(url);
  } else {
    add(urls.get());
  }
  if (found->count()) descriptors = std::move(found);
  return true;
}

bool TCachedRequest::CopyDescriptor(TPLRef<QLFontDescriptor>& descriptor) const {
  TPLRef<const PLObject> urls;
  if (!CopyURLs(urls)) return false;
  const auto* list = PLCast<PLArray>(urls);
  descriptor = DescriptorOfURL(PLCast<PLURL>(list && list->count() ? list->at(0) : urls.get()), fOptions);
  return true;
}

void TCachedRequest::Add(const PLArray* descriptors) const {
  if (!isUsable()) return;
  if (!descriptors || !descriptors->count()) return AddMissedRequest(fKey, fOptions, fCompare);
  auto urls = PLMake<PLMutableArray>();
  for (PLTypeRef descriptor : *descriptors) {
    const auto url = FontURLOf(PLCast<QLFontDescriptor>(descriptor));
    if (!url) return;  // an answer that can't be given again in full
    urls->append(url.get());
  }
  TRequestCache().AddResultForRequest(fKey, urls.get(), fOptions, fCompare);
}

void TCachedRequest::Add(const QLFontDescriptor* descriptor) const {
  if (!isUsable()) return;
  if (!descriptor) return AddMissedRequest(fKey, fOptions, fCompare);
  if (const auto url = FontURLOf(descriptor)) {
    TRequestCache().AddResultForRequest(fKey, url.get(), fOptions, fCompare);
  }
}
