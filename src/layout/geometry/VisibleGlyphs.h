// The glyphs of a run as clients count them: without the deleted ones, but for the one that the run keeps.
#pragma once

#include <limits>
#include <optional>

#include "text/TRun.h"

class VisibleGlyphs {
 public:
  explicit VisibleGlyphs(const TRun& run) : fRun(run) {}

  bool AreAll() const { return !fRun.storageRange.Has(TStorageRange::kHasDeletedGlyphs); }
  bool Contain(PLIndex glyph) const {
    return AreAll() || fRun.storageRange.GlyphAt(glyph) != kNoGlyph || glyph == fRun.keptDeletedGlyph;
  }

  // Calls visit with the run's own index of each glyph in a range of visible ones. A length of 0 reaches to
  // the end of the run.
  template <class Visit>
  void ForEach(PLRange range, const Visit& visit) const {
    if (!AreAll()) return ForEachClipped(range, visit);
    const PLIndex count = fRun.GlyphCount();
    if (!range.isWithin(count)) return;
    const PLIndex end = range.length == 0 ? count : range.end();
    for (PLIndex glyph = range.location; glyph < end; ++glyph) visit(glyph);
  }
  // The same for a range that may go beyond the glyphs: it is cut off there, and nothing is refused.
  template <class Visit>
  void ForEachClipped(PLRange range, const Visit& visit) const {
    PLIndex before = range.location;
    PLIndex rest = range.length == 0 ? std::numeric_limits<PLIndex>::max() : range.length;
    for (PLIndex glyph = 0; glyph < fRun.GlyphCount() && rest > 0; ++glyph) {
      if (!Contain(glyph)) continue;
      if (before > 0) {
        --before;
      } else {
        visit(glyph);
        --rest;
      }
    }
  }

  // The run's own range for one of visible glyphs, with the deleted ones before and among them.
  std::optional<PLRange> ToRun(PLRange range) const {
    const PLIndex count = fRun.GlyphCount();
    if (AreAll()) {
      if (!range.isWithin(count)) return {};
      return PLRange{range.location, range.length == 0 ? count - range.location : range.length};
    }
    const PLIndex start = Pass(0, range.location);
    return PLRange{start, (range.length == 0 ? count : Pass(start, range.length)) - start};
  }

  // The visible ones among a range of the run's own.
  PLRange FromRun(PLRange range) const {
    if (AreAll()) return range;
    PLRange visible;
    for (PLIndex glyph = 0; glyph < range.end(); ++glyph)
      (glyph < range.location ? visible.location : visible.length) += Contain(glyph);
    return visible;
  }

 private:
  PLIndex Pass(PLIndex glyph, PLIndex visible) const {
    for (; glyph < fRun.GlyphCount() && visible > 0; ++glyph) visible -= Contain(glyph);
    return glyph;
  }

  const TRun& fRun;
};
