// The glyphs of a run, grapheme cluster by grapheme cluster from the left. No space may be added inside one.
#pragma once

#include "core/TCharStreamIterator.h"
#include "positioning/justification/TJustEngineImplementation.h"

class TClusterWalk {
 public:
  // Deleted glyphs may lie between the two ends, but are none.
  struct Cluster {
    PLIndex left;
    PLIndex right;
    bool continuesLeft = false;  // beyond the glyphs that are walked
    bool continuesRight = false;
  };

  TClusterWalk(const RunOfLine& place, PLRange glyphs)
      : fPlace(place),
        fRun(place.line.RunAt(place.index)),
        fUnits(place.text),
        fRange(glyphs),
        fNext(glyphs.location) {}

  bool Next(Cluster& cluster) {
    while (fNext < fRange.end() && fRun.storageRange.IsDeleted(fNext)) ++fNext;
    if (fNext >= fRange.end()) return false;
    cluster = StandsAlone(fNext) ? Cluster{fNext, fNext} : FindCluster(fNext);
    fNext = cluster.right + 1;
    return true;
  }

  static CutClusters FindCutClusters(const TLine& line, const TCharStream& text, PLIndex run);

 private:
  // Whether the glyph is all there is of one character, which is a cluster by itself. Most are, and asking
  // the line would cost more than all the rest of justification.
  bool StandsAlone(PLIndex glyph) {
    constexpr char16_t kFirstMark = 0x300;
    const TStorageRange& glyphs = fRun.storageRange;
    if (fRun.glyphOrder > TRun::GlyphOrder::Repeats || fPlace.line.Has(TLine::kLineOutOfStringOrder) ||
        (glyphs.PropsAt(glyph) & kGlyphInsertionGroup))
      return false;
    const PLIndex index = glyphs.StringIndexAt(glyph);
    const PLIndex next = glyph + (fRun.IsRightToLeft() ? -1 : 1);
    if (next < 0 || next >= glyphs.Length()) {
      if (index + 1 != fRun.stringRange.end()) return false;
    } else if (glyphs.StringIndexAt(next) != index + 1 || glyphs.IsDeleted(next)) {
      return false;
    }
    if (fUnits.GetChar(index) < kFirstMark && fUnits.GetChar(index + 1) < kFirstMark) return true;
    return fPlace.text.GetClusterRangeAtIndex(index, kComposed).length == 1;
  }
  Cluster FindCluster(PLIndex glyph) const;
  PLIndex WithSignsOfEarlierText(PLIndex left, PLIndex right) const;
  bool IsBeforeEarlierText() const;
  bool HasLiveGlyph(PLIndex start, PLIndex end) const;

  static constexpr auto kComposed = PLStringCharacterClusterType::ComposedCharacter;

  const RunOfLine fPlace;
  const TRun& fRun;
  TCharStreamIterator fUnits;
  const PLRange fRange;
  PLIndex fNext;
};
