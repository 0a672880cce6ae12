// Lists of OpenType feature tags: those that a text asks for, and those that a font has.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/TInlineVector.h"

namespace OTL {

// 0 turns a feature off. Where a feature offers alternates, 1 is the first of them.
struct RequestedFeature {
  uint32_t tag;
  uint32_t value;
  friend bool operator==(const RequestedFeature&, const RequestedFeature&) = default;
};

class FeatureBuffer : public TInlineVector<RequestedFeature, 30> {
 public:
  FeatureBuffer() = default;
  FeatureBuffer(std::initializer_list<RequestedFeature> features) : TInlineVector(features) {}
  template <std::forward_iterator Iterator>
  FeatureBuffer(Iterator firstTag, Iterator lastTag) {  // all of them on
    for (; firstTag != lastTag; ++firstTag) push_back({*firstTag, 1});
  }
};

// The tags of a language system's features, ascending. One may occur several times.
class FeatureList : public TInlineVector<uint32_t, 30> {
 public:
  bool Has(uint32_t tag) const { return std::binary_search(begin(), end(), tag); }
  // Takes out of a list that ends with 0 what is not here. False when nothing is left.
  bool StripMissingFeaturesFrom(uint32_t* tags) const {
    uint32_t* kept = tags;
    for (const uint32_t* tag = tags; *tag; ++tag) {
      if (Has(*tag)) *kept++ = *tag;
    }
    *kept = 0;
    return kept != tags;
  }
};

}  // namespace OTL
