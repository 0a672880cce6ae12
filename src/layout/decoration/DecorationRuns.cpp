// Divides a line into decoration runs. Adjacent runs with the same decoration share one stroke, and its
// thickness.
#include <algorithm>
#include <ranges>
#include <span>

#include "layout/decoration/TDecorationRun.h"
#include "layout/model/TLine.h"

namespace {

double WidthOf(const TRun& run, PLRange glyphs) {
  return run.storageRange.GetWidth(glyphs) + (glyphs.location == 0 ? run.InitialAdvance().width : 0);
}

PLTypeRef ColorOf(const TAttributes& attributes, QLLineDecorationType type) {
  return type == QLLineDecorationType::Underline ? attributes.GetUnderlineColor()
                                                 : attributes.GetStrikethroughColor();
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

// --- White space at the ends of the line

// The runs come from that end on.
template <class Runs, class Measure>
double WidthOfSpace(const Runs& runs, const Measure& measure) {
  double width = 0;
  for (const TRun* run : runs) {
    const auto [glyphs, space] = (run->*measure)();
    width += space;
    if (glyphs < run->GlyphCount()) break;
  }
  return width;
}

void TrimLeft(TDecorationRun& decoration) {
  const double space = WidthOfSpace(decoration.glyphRuns, &TRun::GetLeftWhitespaceGlyphCountAndWidth);
  decoration.x += space;
  decoration.width -= space;
}

void TrimRight(TDecorationRun& decoration) {
  decoration.width -=
      WidthOfSpace(std::views::reverse(decoration.glyphRuns), &TRun::GetRightWhitespaceGlyphCountAndWidth);
}

// --- Glyphs that are added one stretch after the other

class DecorationCollector {
 public:
  using Visitor = std::function<void(const TDecorationRun&)>;

  DecorationCollector(const DecorationSearch& search, double x, bool isAtLineStart, const Visitor& visit)
      : fSearch(search), fVisit(visit), fX(x), fIsAtStart(isAtLineStart) {}

  void Add(PLIndex runIndex, const TRun& run, PLRange glyphs, const TAttributes& attributes) {
    const auto found =
        GetDecorationAttributes(fSearch.scale, run, attributes, fSearch.baseline, fSearch.type);
    const PLTypeRef color = found ? ColorOf(attributes, fSearch.type) : nullptr;
    if (!found || !Continues(run, *found, color)) Finish(false);
    const double width = WidthOf(run, glyphs);
    if (found) {
      if (fCurrent.IsEmpty()) Begin(runIndex, found->style, color);
      Extend(runIndex, run, *found, attributes);
      fCurrent.width += width;
    }
    fX += width;
    fIsAtStart = false;
  }

  void Finish(bool atLineEnd) {
    if (fCurrent.IsEmpty()) return;
    if (fBeginsLine) TrimLeft(fCurrent);
    if (atLineEnd) TrimRight(fCurrent);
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

  void Begin(PLIndex runIndex, DecorationStyle style, PLTypeRef color) {
    fBeginsLine = fIsAtStart;
    fCurrent.type = fSearch.type;
    fCurrent.style = style;
    fCurrent.color.Retain(PLObjectOf(color));
    fCurrent.x = fX;
    fCurrent.runs.location = runIndex;
  }

  void Extend(PLIndex runIndex, const TRun& run, const DecorationAttributes& found,
              const TAttributes& attributes) {
    const bool isUnderline = fSearch.type == QLLineDecorationType::Underline;
    fCurrent.thickness = std::max(fCurrent.thickness, found.thickness);
    fCurrent.doubleLineOffset = std::max(fCurrent.doubleLineOffset, found.doubleLineOffset);
    fCurrent.y = isUnderline ? std::min(fCurrent.y, found.position) : found.position;
    fCurrent.isMirrored = fCurrent.isMirrored || (isUnderline && IsUnderlineMirrored(run, attributes));
    if (!fCurrent.IsEmpty() && fCurrent.glyphRuns.back() == &run) return;
    fCurrent.glyphRuns.push_back(&run);
    fCurrent.runs.length = runIndex + 1 - fCurrent.runs.location;
  }

  const DecorationSearch& fSearch;
  const Visitor& fVisit;
  TDecorationRun fCurrent;
  double fX;
  bool fIsAtStart;           // of the line
  bool fBeginsLine = false;  // the current one
};

}  // namespace

void EnumerateDecorationRuns(const DecorationSearch& search, const TLine& line,
                             const DecorationOverrides* overrides,
                             const std::function<void(const TDecorationRun&)>& visit) {
  DecorationCollector collector(search, -line.GetLeftHangingWidth(), true, visit);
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
  collector.Finish(true);
}

TDecorationRun GetDecorationRun(const DecorationSearch& search, const TRun& run, PLRange glyphs) {
  const TRun::Positions* const positions = run.GetPositions();
  if (!positions || glyphs.length <= 0 || !glyphs.isWithin(run.GlyphCount())) return {};
  TDecorationRun decoration;
  const DecorationCollector::Visitor keep = [&](const TDecorationRun& found) { decoration = found; };
  DecorationCollector collector(search, positions->points[size_t(glyphs.location)].x, false, keep);
  collector.Add(0, run, glyphs, run.attributes);
  collector.Finish(false);
  decoration.runs = {};
  return decoration;
}
