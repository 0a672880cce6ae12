#include "layout/decoration/TDecorator.h"

#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <cmath>

#include "layout/decoration/TDecorationRun.h"
#include "layout/drawing/TLineDrawContext.h"
#include "platform/tracery/DRContext.h"
#include "text/TLine.h"

namespace {

// Calls draw(start, end) for the pieces between the glyphs that reach through the line.
template <class Draw>
void ForEachPiece(const TDecorationRun& decoration, const DRAffineTransform& glyphShape, double y, double end,
                  const Draw& draw) {
  const double thickness = decoration.thickness;
  TInlineVector<std::pair<double, double>, 30> gaps;
  if (decoration.type == QLLineDecorationType::Underline) {
    for (const TRun* run : decoration.glyphRuns) {
      decoration.CalculateGlyphIntersections(glyphShape, *run, y - thickness / 2, y + thickness / 2,
                                             [&](double low, double high) {
                                               gaps.push_back({low - thickness, high + thickness});
                                             });
    }
  }
  std::sort(gaps.begin(), gaps.end());  // a mark may begin before its base does, and end before it
  gaps.push_back({end, end});
  TInlineVector<std::pair<double, double>, 30> pieces;
  double from = decoration.x, longest = 0;
  for (const auto& [low, high] : gaps) {
    const double to = std::min(low, end);
    if (to - from > 0.75 * thickness) pieces.push_back({from, to});
    longest = std::max(longest, to - from);
    from = std::max(from, high);
  }
  // Below a single letter, like the g of an access key, there would be nothing but dots, or a gap of the
  // pattern.
  const auto dashes = decoration.Dashes();
  const double least = 2 * thickness + (dashes.empty() ? 0 : dashes[1]);
  if (longest <= least && gaps.size() > 1 && !decoration.HasPictures()) {
    pieces.clear();
    pieces.push_back({decoration.x, end});
  }
  for (const auto& [start, stop] : pieces) draw(DRPoint{start, y}, DRPoint{stop, y});
}

// Both lines of a double one. They end where a pixel does.
template <class Draw>
void ForEachPiece(const TDecorationRun& decoration, const TLineDrawContext& drawing, const Draw& draw) {
  const double end = decoration.x + std::ceil(decoration.width * drawing.deviceScale) / drawing.deviceScale;
  const double y = decoration.isMirrored ? -decoration.y : decoration.y, offset = decoration.doubleLineOffset;
  ForEachPiece(decoration, drawing.glyphShape, y - offset, end, draw);
  if (offset > 0) ForEachPiece(decoration, drawing.glyphShape, y + offset, end, draw);
}

void Draw(const TLineDrawContext& drawing, const TDecorationRun& decoration) {
  DRContext* const context = drawing.context;
  DRContextSaveGState(context);
  DRContextConcatCTM(context, drawing.transform);
  TAttributes::SetStrokeColor(context, decoration.color.get());
  DRContextSetLineWidth(context, decoration.thickness);
  const auto lengths = decoration.Dashes();
  ForEachPiece(decoration, drawing, [&](DRPoint start, DRPoint end) {
    if (!lengths.empty()) {
      // Dashes take their time also where nobody sees them.
      const DRRect visible = context->visibleRect();
      start.x = std::max(start.x, visible.origin.x);
      end.x = std::min(end.x, visible.origin.x + visible.size.width);
      if (!(start.x < end.x)) return;
    }
    // Counted from the line's origin, so that the pattern goes on behind a gap as if there were none.
    DRContextSetLineDash(context, start.x, lengths.data(), PLIndex(lengths.size()));
    DRContextStrokeLine(context, start, end);
  });
  DRContextRestoreGState(context);
}

}  // namespace

// The lengths are in units of a single line's thickness.
TInlineVector<double, 6> TDecorator::dashes(uint32_t style, double unit) {
  TInlineVector<double, 6> lengths;
  switch (DecorationStyle{style}.Pattern()) {
    case kQLDecorationDotted:
      lengths = {3, 3};
      break;
    case kQLDecorationDashed:
      lengths = {10, 5};
      break;
    case kQLDecorationDashDot:
      lengths = {10, 3, 3, 3};
      break;
    case kQLDecorationDashDotDot:
      lengths = {10, 3, 3, 3, 3, 3};
      break;
  }
  for (double& length : lengths) length *= unit;
  return lengths;
}

void TDecorator::Show(const TLineDrawContext& drawing, const TDecorationRun& decoration) const {
  if (!(decoration.thickness > 0)) return;
  if (!fObserver) return drawing.context ? Draw(drawing, decoration) : void();
  fObserver->Observe(decoration);
  if (!fObserver->WantsPieces()) return;
  ForEachPiece(decoration, drawing, [&](DRPoint start, DRPoint end) {
    fObserver->ObservePiece(DRTransformed(start, drawing.transform), DRTransformed(end, drawing.transform));
  });
}

void TDecorator::DrawDecoration(const TLineDrawContext& drawing, const TLine& line,
                                const DecorationOverrides* overrides) const {
  EnumerateDecorationRuns({fType, drawing.deviceScale, drawing.baseline}, line, overrides,
                          [&](const TDecorationRun& decoration) { Show(drawing, decoration); });
}

void TDecorator::DrawDecoration(const TLineDrawContext& drawing, const TRun& run, PLRange glyphs) const {
  Show(drawing, GetDecorationRun({fType, drawing.deviceScale, drawing.baseline}, run, glyphs));
}
