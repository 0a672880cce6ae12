#include "vxt/justification/TClusterWalk.h"

#include <algorithm>

TClusterWalk::Cluster TClusterWalk::FindCluster(PLIndex glyph) const {
  const PLIndex character = fRun.storageRange.StringIndexAt(glyph);
  PLRange all =
      fPlace.line.GetClusterRange(fPlace.text, fPlace.index, fPlace.glyphOffset, character, kComposed).glyphs;
  all.location -= fPlace.glyphOffset;
  PLIndex right = std::clamp(all.end(), glyph + 1, fRange.end()) - 1;
  while (fRun.storageRange.IsDeleted(right)) --right;
  return {glyph, right, HasLiveGlyph(all.location, glyph), HasLiveGlyph(fRange.end(), all.end())};
}

// Those of other runs all count.
bool TClusterWalk::HasLiveGlyph(PLIndex start, PLIndex end) const {
  for (PLIndex i = start; i < end; ++i)
    if (i < 0 || i >= fRun.GlyphCount() || !fRun.storageRange.IsDeleted(i)) return true;
  return false;
}
