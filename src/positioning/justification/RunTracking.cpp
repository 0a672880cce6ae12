// Tracking by the means of justification, for runs in which not every glyph can take the same amount: marks
// stay on their base, Arabic words grow by kashidas, and a 'just' table has its say.
#include "positioning/justification/TClusterWalk.h"
#include "positioning/justification/TJustEngine.h"
#include "positioning/justification/TRunJustifier.h"
#include "positioning/kerning/TKerningEngine.h"
#include "text/glue/TRunGlue.h"

namespace {

// Joined letters take up their space as one, or none at all. What stands beside them keeps its own.
enum class SegmentKind { Space, Letters, Signs };

SegmentKind KindOf(const TStorageRange& glyphs, PLIndex glyph, TCharStreamIterator& text) {
  if (glyphs.PropsAt(glyph) & kGlyphWhitespace) return SegmentKind::Space;
  PLIndex index = glyphs.StringIndexAt(glyph);
  return TJustEngineImplementation::IsSign(text.GetFullChar(index)) ? SegmentKind::Signs
                                                                    : SegmentKind::Letters;
}

PLIndex CountClustersEndingIn(const RunOfLine& place, PLRange glyphs) {
  PLIndex count = 0;
  TClusterWalk clusters(place, glyphs);
  for (TClusterWalk::Cluster cluster; clusters.Next(cluster);) count += !cluster.continuesRight;
  return count;
}

// What takes up the tracking of its clusters as one. A word may have several runs.
struct Segment {
  PLRange glyphs;  // of the line
  SegmentKind kind;
  PLIndex clusters = 0;
  bool hasKashidas = false;
};

class WordTracker {
 public:
  WordTracker(TLine& line, const TCharStream& text, std::span<const CutClusters> cuts, double amount)
      : fLine(line), fText(text), fCuts(cuts), fAmount(amount) {}

  // Whether glyphs were changed, so that it has to be done again.
  bool Track(bool withActions) {
    JustMaximaList maxima(size_t(fLine.GlyphCount()));
    JustDeltas deltas(maxima.size());
    PostcompList postcompensation;
    PLIndex offset = 0;
    for (PLIndex run = 0; run < fLine.RunCount(); ++run) {
      const RunOfLine place{fLine, fText, run, offset, fCuts[size_t(run)]};
      TRunJustifier engines(place);
      FindLimits(place, engines, maxima);
      if (withActions) engines.AddPostcompensation(postcompensation);
      offset += fLine.RunAt(run).GlyphCount();
    }
    for (const Segment& segment : fSegments) {
      if (segment.hasKashidas) TRunJustifier::LetFirstTakeTheRest(maxima, segment.glyphs);
      const double gap = double(segment.clusters) * fAmount;
      TJustEngine::DistributeGap(fLine, {segment.glyphs, gap, Distribution::Tracking}, maxima, deltas);
    }
    return TPostcompEngine::DoActions(fLine, postcompensation, deltas);
  }

 private:
  void FindLimits(const RunOfLine& place, TRunJustifier& engines, JustMaximaList& maxima) {
    const TStorageRange& glyphs = fLine.RunAt(place.index).storageRange;
    TCharStreamIterator text(fText);
    for (PLRange part; part.end() < glyphs.Length();) {
      part = {part.end(), 1};
      const SegmentKind kind = KindOf(glyphs, part.location, text);
      while (part.end() < glyphs.Length() && KindOf(glyphs, part.end(), text) == kind) ++part.length;
      if (fSegments.empty() || fSegments.back().kind != kind)
        fSegments.push_back({{place.glyphOffset + part.location, 0}, kind});
      Segment& segment = fSegments.back();
      bool pendingBoundary = false;
      const auto served =
          engines.GenerateMaximas({part, fAmount > 0, Distribution::Tracking}, maxima, pendingBoundary);
      segment.hasKashidas |= served == TRunJustifier::Served::WithKashidas;
      segment.clusters += CountClustersEndingIn(place, part);
      segment.glyphs.length += part.length;
    }
  }

  TLine& fLine;
  const TCharStream& fText;
  const std::span<const CutClusters> fCuts;  // for each run
  const double fAmount;
  TInlineVector<Segment, 30> fSegments;
};

void MeasureWithoutTracking(TLine& line, const TCharStream& text) {
  for (PLIndex index = 0; index < line.RunCount(); ++index) {
    TRun& run = line.RunAt(index);
    run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
    if (run.rareData) run.rareData->stretchFactors.clear();
  }
  TRunGlue glyphs(line);
  TKerningEngine::KernGlyphs(glyphs, text, kEncodingHasMarks);
}

}  // namespace

// Copies of the runs stand in visual order, so that the glyphs of a word are beside each other.
void TJustEngine::ApplyTrackingToRuns(TLine& line, const TCharStream& text, PLRange runs, double amount) {
  const auto isBefore = [&](PLIndex a, PLIndex b) {
    return line.RunAt(a).stringRange.location < line.RunAt(b).stringRange.location;
  };
  const PLIndex last = runs.end() - 1;
  const bool isReversed = line.RunAt(last).IsRightToLeft() && isBefore(runs.location, last);
  const auto placeOf = [&](PLIndex i) { return isReversed ? last - i : runs.location + i; };

  TLine copies(line.SharedStream());
  TInlineVector<CutClusters, 8> cuts;
  TInlineVector<PLIndex, 30> order;
  PLRange characters = line.RunAt(last).stringRange;
  for (PLIndex i = 0; i < runs.length; ++i) {
    const CutClusters cut = TClusterWalk::FindCutClusters(line, text, placeOf(i));
    cuts.push_back({i == 0 && cut.left, i + 1 == runs.length && cut.right});
    copies.AppendRun(line.RunObjectAt(placeOf(i))->CloneEntire());
    copies.RunAt(i).storageRange.DetachStorage();
    characters = PLRangeUnion(characters, copies.RunAt(i).stringRange);
    order.push_back(i);
  }
  // With the whole range of the line, a search for clusters would miss the glyphs of the other runs.
  copies.SetStringRange(characters);
  std::ranges::sort(order, {}, [&](PLIndex i) { return copies.RunAt(i).stringRange.location; });
  const bool isInOrder = copies.RunAt(0).IsRightToLeft() ? std::is_sorted(order.rbegin(), order.rend())
                                                         : std::is_sorted(order.begin(), order.end());
  copies.SetFlag(TLine::kLineOutOfStringOrder, !isInOrder);
  copies.LinkRunsWithOrder(order);

  const PLIndex count = copies.GlyphCount(), lastPass = LastPassFor(characters);
  for (PLIndex pass = 0; WordTracker(copies, text, cuts, amount).Track(pass < lastPass); ++pass)
    MeasureWithoutTracking(copies, text);
  line.InsertedGlyphs(copies.GlyphCount() - count);
  for (PLIndex i = 0; i < runs.length; ++i) {
    TPLRef<QLRun> tracked = PLShare(copies.RunObjectAt(0));
    copies.SimpleRunDelete(0);
    line.ReplaceRun(placeOf(i), std::move(tracked));
  }
}
