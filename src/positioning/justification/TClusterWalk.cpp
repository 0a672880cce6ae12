#include "positioning/justification/TClusterWalk.h"

#include <algorithm>

TClusterWalk::Cluster TClusterWalk::FindCluster(PLIndex glyph) const {
  const PLIndex character = fRun.storageRange.StringIndexAt(glyph);
  PLRange all =
      fPlace.line.GetClusterRange(fPlace.text, fPlace.index, fPlace.glyphOffset, character, kComposed).glyphs;
  all.location -= fPlace.glyphOffset;
  PLIndex right = std::clamp(all.end(), glyph + 1, fRange.end()) - 1;
  while (fRun.storageRange.IsDeleted(right)) --right;
  right = WithSignsOfEarlierText(glyph, right);
  const bool isCutLeft = fPlace.cut.left && !HasLiveGlyph(0, glyph);
  const bool isCutRight =
      !HasLiveGlyph(right + 1, fRun.GlyphCount()) && (fPlace.cut.right || IsBeforeEarlierText());
  return {glyph, right, isCutLeft || HasLiveGlyph(all.location, glyph),
          isCutRight || HasLiveGlyph(fRange.end(), all.end())};
}

// Shaping may put a sign of earlier letters behind later ones, as the Kannada repha. It belongs to these.
PLIndex TClusterWalk::WithSignsOfEarlierText(PLIndex left, PLIndex right) const {
  if (fRun.IsRightToLeft() || fRun.glyphOrder < TRun::GlyphOrder::NonMonotonic) return right;
  const TStorageRange& glyphs = fRun.storageRange;
  PLIndex character = 0;
  for (PLIndex i = left; i <= right; ++i) character = std::max(character, glyphs.StringIndexAt(i));
  for (PLIndex i = right + 1; i < fRange.end(); ++i) {
    if (glyphs.IsDeleted(i)) continue;
    if (glyphs.StringIndexAt(i) >= character) break;
    right = i;
  }
  return right;
}

// Such a sign, or the rest of the letter, in a run of its own.
bool TClusterWalk::IsBeforeEarlierText() const {
  if (fRun.IsRightToLeft()) return false;
  for (PLIndex i = fPlace.index + 1; i < fPlace.line.RunCount(); ++i) {
    const TRun& next = fPlace.line.RunAt(i);
    if (next.storageRange.Level() != fRun.storageRange.Level()) return false;
    if (!next.HasOnlyDeletedGlyphs()) return next.stringRange.location < fRun.stringRange.location;
  }
  return false;
}

// Runs need not stand in the order of the text: a pre-base vowel of another colour is left of its consonant.
// Right-to-left ones do so until the line is finished; what will be beside them is told by the text.
CutClusters TClusterWalk::FindCutClusters(const TLine& line, const TCharStream& text, PLIndex index) {
  // The text at either end of a run may be shown by a glyph of its neighbour.
  const auto characterAtEdge = [](const TRun& run, bool isRight) {
    if (run.IsRightToLeft()) return isRight ? run.stringRange.location : run.stringRange.end() - 1;
    const TStorageRange& glyphs = run.storageRange;
    for (PLIndex i = 0; i < glyphs.Length(); ++i) {
      const PLIndex glyph = isRight ? glyphs.Length() - 1 - i : i;
      if (!glyphs.IsDeleted(glyph))
        return glyphs.StringIndexAt(glyph) + (isRight ? glyphs.AttachmentCountAt(glyph) : 0);
    }
    return isRight ? run.stringRange.end() - 1 : run.stringRange.location;
  };
  const auto isCut = [&](bool isRight) {
    const TRun& run = line.RunAt(index);
    const PLIndex own = characterAtEdge(run, isRight), beside = index + (isRight ? 1 : -1);
    if (!run.IsRightToLeft() && (beside < 0 || beside == line.RunCount())) return false;
    const PLIndex other =
        run.IsRightToLeft() ? own + (isRight ? -1 : 1) : characterAtEdge(line.RunAt(beside), !isRight);
    return text.GetClusterRangeAtIndex(own, kComposed).contains(other);
  };
  return {isCut(false), isCut(true)};
}

// The range counts from the first glyph of the run, and may reach into others.
bool TClusterWalk::HasLiveGlyph(PLIndex start, PLIndex end) const {
  const auto runAt = [this](PLIndex run) -> const TRun& { return fPlace.line.RunAt(run); };
  for (; start < end; ++start) {
    PLIndex run = fPlace.index, glyph = start;
    while (glyph < 0) glyph += runAt(--run).GlyphCount();
    while (glyph >= runAt(run).GlyphCount()) glyph -= runAt(run++).GlyphCount();
    if (!runAt(run).storageRange.IsDeleted(glyph)) return true;
  }
  return false;
}
