#include "frames/runs/TMetricsDelegateRun.h"

#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "layout/geometry/VisibleGlyphs.h"
#include "text/Ranges.h"
#include "text/TLine.h"
#include "text/TRunDelegate.h"

namespace {

const QLRunMetricsDelegate* MetricsDelegateOf(const TRun& run) {
  return run.attributes.ParsedDictionary()->value<QLRunMetricsDelegate>(kQLRunMetricsDelegateAttributeName);
}

// Images may be members of a group too, but are runs of another kind and don't handle it.
bool IsFollowedByHandlingRun(const TLine& line, PLIndex index) {
  const auto* const delegate = MetricsDelegateOf(line.RunAt(index));
  const int step = line.Has(TLine::kLineRightToLeftParagraph) ? -1 : 1;
  for (index += step; index >= 0 && index < line.RunCount(); index += step) {
    if (MetricsDelegateOf(line.RunAt(index)) != delegate) break;
    if (dynamic_cast<const TMetricsDelegateRun*>(&line.RunAt(index))) return true;
  }
  return false;
}

// One round of calls for a group of runs.
class ClusterModification {
 public:
  ClusterModification(TLine& line, PLIndex index)
      : fLine(line),
        fText(*line.Stream()),
        fHandlers(MetricsDelegateOf(line.RunAt(index))->Handlers()),
        fCharacters(line.RunAt(index).stringRange) {
    const PLRange runs = AdjacentRuns(line, index, MetricsDelegateOf);
    for (PLIndex i = runs.location; i < runs.end(); ++i) {
      const TRun& run = line.RunAt(i);
      fWidth += run.Width();
      fCharacters = PLRangeUnion(fCharacters, run.stringRange);
      fAscent = std::max(fAscent, run.GetAscent());
      fDescent = std::max(fDescent, run.GetDescent());
    }
    fGlyphStarts.push_back(0);
    for (PLIndex i = 0; i < line.RunCount(); ++i)
      fGlyphStarts.push_back(fGlyphStarts.back() + line.RunAt(i).GlyphCount());
  }

  double Width() const { return fWidth; }

  // Advances change only after all clusters were visited, so that each is measured as it was.
  double Perform(double position) {
    PLIndex count = 0;
    ForEachCluster([&](auto&&...) { ++count; });
    if (const auto& begin = fHandlers->beginClusterModificationHandler)
      fContext = PLAdopt(PLObjectOf(begin(count, fCharacters, fWidth, position, fAscent, fDescent)));
    if (fHandlers->clusterModificationHandler)
      ForEachCluster([this](const TLine::Cluster& cluster, PLIndex run, PLRange glyphs) {
        Visit(cluster, run, glyphs);
      });
    double total = 0;
    for (const Change& change : fChanges) {
      Apply(change);
      total += change.space;
    }
    if (fHandlers->endClusterModificationHandler) fHandlers->endClusterModificationHandler(fContext);
    return total;
  }

 private:
  static constexpr auto kClusters = PLStringCharacterClusterType::ComposedCharacter;
  struct Change {
    PLRange glyphs;  // of the line
    double space;
  };

  PLIndex RunWithGlyph(PLIndex glyph) const {
    return std::upper_bound(fGlyphStarts.begin(), fGlyphStarts.end() - 1, glyph) - fGlyphStarts.begin() - 1;
  }

  // Calls visit with each cluster that has visible glyphs, the run where it begins, and those glyphs there.
  template <class Use>
  void ForEachCluster(const Use& visit) const {
    for (PLIndex index = fCharacters.location; index < fCharacters.end();) {
      const PLIndex run = fLine.FindRunWithCharIndex(index);
      if (run >= fLine.RunCount()) break;
      const TLine::Cluster cluster =
          fLine.GetClusterRange(fText, run, fGlyphStarts[size_t(run)], index, kClusters);
      if (cluster.characters.end() <= index) break;
      index = cluster.characters.end();
      if (cluster.glyphs.length == 0) continue;
      const PLIndex first =
          RunWithGlyph(cluster.isRightToLeft ? cluster.glyphs.end() - 1 : cluster.glyphs.location);
      const TRun& holder = fLine.RunAt(first);
      const PLRange inRun{cluster.glyphs.location - fGlyphStarts[size_t(first)], cluster.glyphs.length};
      const PLRange glyphs =
          VisibleGlyphs(holder).FromRun(PLRangeIntersection(inRun, {0, holder.GlyphCount()}));
      if (glyphs.length > 0) visit(cluster, first, glyphs);
    }
  }

  void Visit(const TLine::Cluster& cluster, PLIndex index, PLRange glyphs) {
    TRun& run = fLine.RunAt(index);
    const double space = fHandlers->clusterModificationHandler(
        fContext, cluster.characters, fLine.RunObjectAt(index), &fAscent, glyphs, &fDescent, cluster.width);
    if (space != 0 && std::isfinite(space)) fChanges.push_back({cluster.glyphs, space});
    if (fAscent > 0 && fAscent != run.GetAscent()) run.EnsureRareData().ascent = fAscent;
    if (fDescent > 0 && fDescent != run.GetDescent()) run.EnsureRareData().descent = fDescent;
  }

  // The space follows the cluster in the direction of the line.
  void Apply(const Change& change) {
    const bool isRightToLeft = fLine.Has(TLine::kLineRightToLeftParagraph);
    const PLIndex target = isRightToLeft ? change.glyphs.location : change.glyphs.end() - 1;
    const PLIndex index = RunWithGlyph(target);
    TRun& run = fLine.RunAt(index);
    run.storageRange.DetachStorageIfShared();
    const PLIndex glyph =
        AddSpaceAfterGlyph(run, target - fGlyphStarts[size_t(index)] - isRightToLeft, change.space);
    if (glyph >= 0) run.storageRange.SetInterGlyphsExtraSpace(glyph, change.space);
  }

  TLine& fLine;
  const TCharStream& fText;
  const std::shared_ptr<const QLRunMetricsHandlers> fHandlers;
  PLRange fCharacters;
  double fWidth = 0;
  double fAscent = 0;
  double fDescent = 0;
  TInlineVector<PLIndex, 30> fGlyphStarts;  // of each run in the line, and their end
  TPLRef<const PLObject> fContext;
  TInlineVector<Change, 30> fChanges;
};

}  // namespace

double TMetricsDelegateRun::UpdateWidth(TLine* line, PLIndex runIndex, double position) {
  if (!line || !line->Stream() || std::exchange(fIsMeasured, true) ||
      IsFollowedByHandlingRun(*line, runIndex))
    return 0;
  ClusterModification group(*line, runIndex);
  return group.Perform(position - (group.Width() - Width()));
}
