// The clusters of a text: glyphs that are shaped together, one cluster after the other without gaps.
#pragma once

#include "core/TInlineVector.h"
#include "shaping/engines/GlyphsInTextOrder.h"
#include "shaping/otl/GlyphLookups.h"
#include "text/glue/GlyphGrowth.h"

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
  // Clusters take in the glyphs that theirs have become.
  void Follow(GlyphGrowth& growth) {
    if (growth.empty()) return;
    for (auto& cluster : *this) {
      const PLRange glyphs = growth.Moved(PLRange{cluster.first, cluster.count});
      cluster.first = glyphs.location;
      cluster.count = glyphs.length;
    }
  }
  // For lookups that see one cluster at a time. With a length they apply only to the first so many glyphs,
  // in clusters that have them.
  OTL::GlyphLookups::Spans SpansIn(TRunGlue& view, PLIndex length = 0) const {
    const GlyphsInTextOrder glyphs(view);
    OTL::GlyphLookups::Spans spans;
    for (const auto& cluster : *this) {
      if (cluster.count < length) continue;
      spans.push_back({glyphs.InView({cluster.first, length ? length : cluster.count}),
                       glyphs.InView({cluster.first, cluster.count})});
    }
    return spans;
  }
  void Tie(TRunGlue& view) const {
    for (const auto& cluster : *this)
      view.Tie(GlyphsInTextOrder(view).InView({cluster.first, cluster.count}));
  }
  // After reordering it is unsafe to break inside a cluster.
  void ClearSafeToBreakInside(TRunGlue& view) const {
    if (!view.HasLine()) return;
    for (const auto& cluster : *this)
      view.ClearSafeToBreakAfter(GlyphsInTextOrder(view).InView({cluster.first, cluster.count}));
  }
};
