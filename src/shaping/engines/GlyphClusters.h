// The clusters of a text: glyphs that are shaped together, one cluster after the other without gaps.
#pragma once

#include <algorithm>
#include <ranges>

#include "core/TInlineVector.h"
#include "shaping/engines/GlyphsInTextOrder.h"

template <class Kind>
struct GlyphCluster {
  PLIndex first;  // in the order of the text
  PLIndex count;
  Kind kind;

  PLIndex end() const { return first + count; }
};

template <class Kind>
class GlyphClusters : public TInlineVector<GlyphCluster<Kind>, 30> {
 public:
  void Add(PLIndex count, Kind kind) {
    this->push_back({this->empty() ? 0 : this->back().end(), count, kind});
  }
  // The cluster at that place has more glyphs now.
  void InsertedGlyphs(PLIndex at, PLIndex count) {
    const auto next = std::ranges::upper_bound(*this, at, {}, &GlyphCluster<Kind>::first);
    if (next != this->begin()) next[-1].count += count;
    for (auto& cluster : std::ranges::subrange(next, this->end())) cluster.first += count;
  }
  // Once glyphs have changed places, lines can't be cut between those of a cluster.
  void ClearSafeToBreakInside(TRunGlue& view) const {
    if (!view.HasLine()) return;
    for (const auto& cluster : *this)
      view.ClearSafeToBreakAfter(GlyphsInTextOrder(view).InView({cluster.first, cluster.count}));
  }
};
