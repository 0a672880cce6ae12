// Divides a line into decoration runs. Adjacent runs with the same decoration share one stroke, and its
// thickness.
#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "layout/decoration/TDecorationRun.h"
#include "text/TLine.h"

namespace {

double WidthOf(const TRun& run, PLRange glyphs) {
  return run.storageRange.GetWidth(glyphs) + (glyphs.location == 0 ? run.InitialAdvance().width : 0);
}

// Calls visit(glyphs, changes) for all glyphs of a run, in stretches with one override or with none, and
// takes the overrides of the run off the front of the pending ones.
template <class Visit>
void EnumerateOverrides(PLIndex glyphCount, PLIndex run, std::span<const DecorationOverride>& pending,
                        const Visit& visit) {
  PLIndex next = 0;
  for (; !pending.empty() && pending.front().run <= run; pending = pending.subspan(1)) {
    const PLRange glyphs = pending.front().glyphs;
    const PLIndex start = std::clamp(glyphs.location, next, glyphCount);
    const PLIndex end = std::clamp(glyphs.end(), start, glyphCount);
    if (pending.front().run < run || start == end) continue;
    if (next < start) visit(PLRange{next, start - next}, nullptr);
    visit(PLRange{start, end - start}, pending.front().attributes.get());
    next = end;
  }
  if (next < glyphCount) visit(PLRange{next, glyphCount - next}, nullptr);
}

bool IsBlank(const TRun& run, PLRange glyphs) {
  for (PLIndex i = glyphs.location; i < glyphs.end(); ++i) {
    if (!(run.storageRange.PropsAt(i) & kGlyphWhitespace)) return false;
  }
  return true;
}

struct Extent {
  double start, end;
};

// Collects glyphs that are added one stretch after the other. Only what lies within the limits is decorated.
class DecorationCollector {
 public:
  using Visitor = std::function<void(const TDecorationRun&)>;

  DecorationCollector(const DecorationSearch& search, double x, const Extent& limits, const Visitor& visit)
      : fSearch(search), fVisit(visit), fLimits(limits), fX(x) {}

  void Add(PLIndex runIndex, const TRun& run, PLRange glyphs, const TAttributes& attributes) {
    const auto found =
        GetDecorationAttributes(fSearch.scale, run, attributes, fSearch.baseline, fSearch.type);
    const PLTypeRef color = found ? attributes.GetDecorationColor(fSearch.type) : nullptr;
    if (!found || !Continues(run, *found, color)) Finish();
    const double width = WidthOf(run, glyphs);
    if (found) {
      const bool isFirst = fCurrent.IsEmpty();
      if (isFirst) Begin(runIndex, *found, color);
      // Spaces are often in another font than the words, and would make some lines of a link thicker.
      if (isFirst || !IsBlank(run, glyphs)) Fit(*found);
      Extend(runIndex, run);
      fCurrent.width += width;
    }
    fX += width;
  }

  void Finish() {
    if (fCurrent.IsEmpty()) return;
    if (fCurrent.width == 0) WidenToCluster();
    const double before = std::max(0.0, fLimits.start - fCurrent.x);
    const double after = std::max(0.0, fCurrent.x + fCurrent.width - fLimits.end);
    fCurrent.x += before;
    fCurrent.width -= before + after;
    if (fSearch.type == QLLineDecorationType::Underline)
      fCurrent.y = fTop - fCurrent.style.Breadth(fCurrent.thickness) / 2;
    if (fCurrent.width > 0) fVisit(fCurrent);
    fCurrent = {};
  }

 private:
  bool Continues(const TRun& run, const DecorationAttributes& found, PLTypeRef color) const {
    if (fCurrent.IsEmpty() || found.style != fCurrent.style || !PLEqual(color, fCurrent.color.get()))
      return false;
    return fSearch.type == QLLineDecorationType::Underline || &run == fCurrent.glyphRuns.front() ||
           found.position == fCurrent.y;
  }

  // Letters may take no room of their own: a reph, or the alef of a lam-alef.
  void WidenToCluster() {
    const TRun& run = *fCurrent.glyphRuns.front();
    if (!run.line || !run.line->Stream()) return;
    const TLine& line = *run.line;
    PLIndex index = line.FindRunWithCharIndex(run.stringRange.location);
    const TLine::Cluster cluster = line.GetClusterRange(*line.Stream(), index, 0, run.stringRange.location,
                                                        PLStringCharacterClusterType::ComposedCharacter);
    PLIndex glyph = cluster.glyphs.location;  // from the start of this run, and then of its own
    while (glyph < 0 && index > 0) glyph += line.RunAt(--index).GlyphCount();
    while (index < line.RunCount() - 1 && glyph >= line.RunAt(index).GlyphCount())
      glyph -= line.RunAt(index++).GlyphCount();
    const TRun& first = line.RunAt(index);
    const TRun::Positions* const positions = first.GetPositions();
    if (!positions) return;
    fCurrent.x = positions->offset.width + (glyph > 0 ? WidthOf(first, {0, glyph}) : 0);
    fCurrent.width = cluster.width;
  }

  void Begin(PLIndex runIndex, const DecorationAttributes& found, PLTypeRef color) {
    fCurrent.type = fSearch.type;
    fCurrent.style = found.style;
    fCurrent.color.Retain(PLObjectOf(color));
    fCurrent.x = fX;
    // Where all text is raised, the underline stays with the line.
    const double baseline = (found.isMirrored ? -1 : 1) * fSearch.baseline * fSearch.scale;
    fTop = (std::floor(baseline) - baseline) / fSearch.scale;
    fCurrent.runs.location = runIndex;
  }

  void Fit(const DecorationAttributes& found) {
    fCurrent.thickness = std::max(fCurrent.thickness, found.thickness);
    fCurrent.doubleLineOffset = std::max(fCurrent.doubleLineOffset, found.doubleLineOffset);
    fCurrent.y = found.position;
    fTop = std::min(fTop, found.position + found.style.Breadth(found.thickness) / 2);
    fCurrent.isMirrored = fCurrent.isMirrored || found.isMirrored;
  }

  void Extend(PLIndex runIndex, const TRun& run) {
    if (!fCurrent.IsEmpty() && fCurrent.glyphRuns.back() == &run) return;
    fCurrent.glyphRuns.push_back(&run);
    fCurrent.runs.length = runIndex + 1 - fCurrent.runs.location;
  }

  const DecorationSearch& fSearch;
  const Visitor& fVisit;
  const Extent fLimits;
  TDecorationRun fCurrent;
  double fTop = 0;  // of an underline: the lowest that the text asks for
  double fX;
};

}  // namespace

void EnumerateDecorationRuns(const DecorationSearch& search, const TLine& line,
                             const DecorationOverrides* overrides,
                             const std::function<void(const TDecorationRun&)>& visit) {
  // White space at the ends of the line has no decoration.
  const double start = -line.GetLeftHangingWidth();
  const TLine::BlankEnds blank = line.GetBlankEnds();
  const Extent text{start + line.GetLeftWhitespaceGlyphCountAndWidth().second + blank.left,
                    start + line.Width() - line.GetRightWhitespaceGlyphCountAndWidth().second - blank.right};
  DecorationCollector collector(search, start, text, visit);
  std::span<const DecorationOverride> pending;
  if (overrides) pending = {overrides->data(), overrides->size()};
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TRun& run = line.RunAt(i);
    EnumerateOverrides(run.GlyphCount(), i, pending, [&](PLRange glyphs, const PLDictionary* changes) {
      if (changes) {
        collector.Add(i, run, glyphs, TAttributes(run.attributes, changes));
      } else {
        collector.Add(i, run, glyphs, run.attributes);
      }
    });
  }
  collector.Finish();
}

TDecorationRun GetDecorationRun(const DecorationSearch& search, const TRun& run, PLRange glyphs) {
  const TRun::Positions* const positions = run.GetPositions();
  if (!positions || glyphs.length <= 0 || !glyphs.isWithin(run.GlyphCount())) return {};
  TDecorationRun decoration;
  const DecorationCollector::Visitor keep = [&](const TDecorationRun& found) { decoration = found; };
  const Extent all{-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
  DecorationCollector collector(search, positions->points[size_t(glyphs.location)].x, all, keep);
  collector.Add(0, run, glyphs, run.attributes);
  collector.Finish();
  decoration.runs = {};
  return decoration;
}
