#include "vxt/justification/TClusterWalk.h"

#include <algorithm>

TClusterWalk::Cluster TClusterWalk::FindCluster(PLIndex glyph) const {
  const PLIndex character = fRun.storageRange.StringIndexAt(glyph);
  PLRange all =
      fPlace.line.GetClusterRange(fPlace.text, fPlace.index, fPlace.glyphOffset, character, kComposed).glyphs;
  all.location -= fPlace.glyphOffset;
  PLIndex right = std::clamp(all.end(), glyph + 1, fRange.end()) - 1;
  while (fRun.storageRange.IsDeleted(right)) --right;
  // A run that is being tracked is alone in its line, so only the text knows what follows it.
  const bool isCut = !HasLiveGlyph(right + 1, fRun.GlyphCount()) && EndsInsideCluster(fPlace.text, fRun);
  return {glyph, right, HasLiveGlyph(all.location, glyph), isCut || HasLiveGlyph(fRange.end(), all.end())};
}

bool TClusterWalk::EndsInsideCluster(const TCharStream& text, const TRun& run) {
  const PLIndex edge = run.IsRightToLeft() ? run.stringRange.location : run.stringRange.end();
  return edge < text.end() && text.GetClusterRangeAtIndex(edge, kComposed).location < edge;
}

// Those of other runs all count.
bool TClusterWalk::HasLiveGlyph(PLIndex start, PLIndex end) const {
  for (PLIndex i = start; i < end; ++i)
    if (i < 0 || i >= fRun.GlyphCount() || !fRun.storageRange.IsDeleted(i)) return true;
  return false;
}
