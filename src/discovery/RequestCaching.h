// Caches of font matching: each thread's last answers, and for the whole process the requests that no font
// meets.
#pragma once

#include "core/TRequestCache.h"
#include "discovery/TDescriptorSource.h"

// A search looks here first, and tells at its end what it found:
//
//   const TCachedRequest cached(reducedRequest, options, compare);
//   if (TPLRef<PLArray> known; cached.CopyDescriptors(known)) return known;
//   ...
//   cached.Add(descriptors);
class TCachedRequest {
 public:
  // The key is a reduced request, or the name of a font. Nothing is cached with the option kQLMatchUncached,
  // nor on queues with the mark TDescriptorSource::DoNotCacheKey.
  TCachedRequest(PLTypeRef key, uint32_t options, PLComparison compare = nullptr);

  // True when the answer is known; null is an answer too.
  bool CopyDescriptors(TPLRef<PLArray>& descriptors) const;
  bool CopyDescriptor(TPLRef<QLFontDescriptor>& descriptor) const;

  void Add(const PLArray* descriptors) const;  // null or empty: no font meets the request
  void Add(const QLFontDescriptor* descriptor) const;

 private:
  bool CopyURLs(TPLRef<const PLObject>& urls) const;
  bool isUsable() const;

  const TPLRef<const PLObject> fKey;
  const uint32_t fOptions;
  const PLComparison fCompare;
  const bool fEnabled;
  const uint32_t fGeneration;  // when the search began
};
