// Tracking by the means of justification, for runs in which not every glyph can take the same amount: marks
// stay on their base, Arabic words grow by kashidas, and a 'just' table has its say.
#include "shaping/TRunGlue.h"
#include "vxt/justification/TClusterWalk.h"
#include "vxt/justification/TJustEngine.h"
#include "vxt/justification/TRunJustifier.h"
#include "vxt/kerning/TKerningEngine.h"

namespace {

// A word, or the white space between two.
PLRange SegmentFrom(const TStorageRange& glyphs, PLIndex start) {
  const auto isSpace = [&](PLIndex glyph) { return bool(glyphs.PropsAt(glyph) & kGlyphWhitespace); };
  PLIndex end = start + 1;
  while (end < glyphs.Length() && isSpace(end) == isSpace(start)) ++end;
  return {start, end - start};
}

PLIndex CountClustersEndingIn(const RunOfLine& place, PLRange glyphs) {
  PLIndex count = 0;
  TClusterWalk clusters(place, glyphs);
  for (TClusterWalk::Cluster cluster; clusters.Next(cluster);) count += !cluster.continuesRight;
  return count;
}

// The line has one run. Each segment gets as much as its clusters would, wherever it can take it. Answers
// whether glyphs were changed, so that it has to be done again.
bool TrackSegments(TLine& line, const TCharStream& text, CutClusters cut, double amount, bool withActions) {
  const RunOfLine place{line, text, 0, 0, cut};
  const TStorageRange& glyphs = line.RunAt(0).storageRange;
  TRunJustifier engines(place);
  JustMaximaList maxima(size_t(glyphs.Length()));
  JustDeltas deltas(maxima.size());
  for (PLRange segment; segment.end() < glyphs.Length();) {
    segment = SegmentFrom(glyphs, segment.end());
    const double gap = double(CountClustersEndingIn(place, segment)) * amount;
    bool pendingBoundary = false;
    const auto served =
        engines.GenerateMaximas({segment, gap > 0, Distribution::Tracking}, maxima, pendingBoundary);
    if (served == TRunJustifier::Served::WithKashidas) TRunJustifier::LetKashidasTakeTheRest(maxima, segment);
    TJustEngine::DistributeGap(line, {segment, gap, Distribution::Tracking}, maxima, deltas);
  }
  PostcompList postcompensation;
  if (withActions) engines.AddPostcompensation(postcompensation);
  return TPostcompEngine::DoActions(line, postcompensation, deltas);
}

void MeasureWithoutTracking(TLine& line, const TCharStream& text) {
  TRun& run = line.RunAt(0);
  run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
  if (run.rareData) run.rareData->stretchFactors.clear();
  TRunGlue glyphs(line);
  TKerningEngine::KernGlyphs(glyphs, text, kEncodingHasMarks);
}

}  // namespace

bool TJustEngine::ApplyTrackingToRun(TLine& line, const TCharStream& text, PLIndex runIndex, double amount) {
  const PLIndex count = line.RunAt(runIndex).GlyphCount();
  const PLIndex lastPass = LastPassFor(line.RunAt(runIndex).stringRange);
  if (count == 0) return false;
  const CutClusters cut = TClusterWalk::FindCutClusters(line, text, runIndex);
  TLine alone(line.SharedStream());
  alone.AppendRun(line.RunObjectAt(runIndex)->CloneEntire());
  // With the whole range, a search for clusters would miss the glyphs of the other runs.
  alone.SetStringRange(alone.RunAt(0).stringRange);
  alone.LinkRuns();
  alone.RunAt(0).storageRange.DetachStorage();

  for (PLIndex pass = 0; TrackSegments(alone, text, cut, amount, pass < lastPass); ++pass)
    MeasureWithoutTracking(alone, text);
  line.InsertedGlyphs(alone.RunAt(0).GlyphCount() - count);
  line.ReplaceRun(runIndex, std::move(alone));
  return true;
}
