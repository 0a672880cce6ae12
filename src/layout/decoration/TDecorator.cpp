#include "layout/decoration/TDecorator.h"

#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <cmath>

#include "layout/decoration/TDecorationRun.h"
#include "layout/drawing/TLineDrawContext.h"
#include "layout/model/TLine.h"
#include "platform/tracery/DRContext.h"

namespace {

// Calls draw(start, end) for the pieces between the glyphs that reach through the line.
template <class Draw>
void ForEachPiece(const TDecorationRun& decoration, const DRAffineTransform& matrix, DRPoint start,
                  double end, const Draw& draw) {
  const double thickness = decoration.thickness;
  double from = start.x;
  const auto drawUpTo = [&](double to) {
    if (to - from > 0.75 * thickness) draw(DRPoint{from, start.y}, DRPoint{to, start.y});
  };
  if (decoration.type == QLLineDecorationType::Underline) {
    for (const TRun* run : decoration.glyphRuns) {
      decoration.CalculateGlyphIntersections(
          matrix, *run, start.y - thickness / 2, start.y + thickness / 2, [&](double low, double high) {
            drawUpTo(std::min(low - thickness, end));
            from = std::max(from, high + thickness);  // a mark may end before its base does
          });
    }
  }
  drawUpTo(end);
}

// Both lines of a double one.
template <class Draw>
void ForEachPiece(const TDecorationRun& decoration, const DRAffineTransform& matrix, const Draw& draw) {
  const double offset = decoration.doubleLineOffset;
  for (const double y : {decoration.y - offset, decoration.y + offset}) {
    DRPoint start = DRTransformed({decoration.x, y}, matrix);
    const double end = DRTransformed({decoration.x + std::ceil(decoration.width), y}, matrix).x;
    if (decoration.isMirrored) start.y = -start.y;
    ForEachPiece(decoration, matrix, start, end, draw);
    if (!(offset > 0)) break;
  }
}

void Draw(DRContext* context, const TDecorationRun& decoration, const DRAffineTransform& matrix,
          DRPoint origin) {
  DRContextSaveGState(context);
  TAttributes::SetStrokeColor(context, decoration.color.get());
  DRContextSetLineWidth(context, decoration.thickness);
  const auto lengths = decoration.Dashes();
  ForEachPiece(decoration, matrix, [&](DRPoint start, DRPoint end) {
    if (!lengths.empty()) {
      // Dashes take their time also where nobody sees them.
      const DRRect visible = context->visibleRect();
      start.x = std::max(start.x, visible.origin.x - origin.x);
      end.x = std::min(end.x, visible.origin.x + visible.size.width - origin.x);
      if (!(start.x < end.x)) return;
    }
    // Counted from the line's origin, so that the pattern goes on behind a gap as if there were none.
    DRContextSetLineDash(context, start.x, lengths.data(), PLIndex(lengths.size()));
    DRContextStrokeLine(context, {origin.x + start.x, origin.y + start.y},
                        {origin.x + end.x, origin.y + end.y});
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

void TDecorator::Show(const TLineDrawContext& context, const TDecorationRun& decoration, double hang) const {
  if (!(decoration.thickness > 0)) return;
  if (fObserver) fObserver->Observe(decoration);
  if (fObserver && !fObserver->WantsPieces()) return;
  DRAffineTransform shape = context.usesOwnTransform || !context.context
                                ? context.transform
                                : DRContextGetTextMatrix(context.context);
  const DRPoint origin{shape.tx, shape.ty};
  shape.tx = shape.ty = 0;
  if (fObserver) {
    ForEachPiece(decoration, shape, [&](DRPoint start, DRPoint end) {
      fObserver->ObservePiece({origin.x + start.x, origin.y + start.y}, {origin.x + end.x, origin.y + end.y});
    });
  } else if (context.context) {
    Draw(context.context, decoration, shape, {origin.x + hang, origin.y});
  }
}

void TDecorator::DrawDecoration(const TLineDrawContext& context, const TLine& line,
                                const DecorationOverrides* overrides) const {
  const double baseline = context.context ? DRContextGetTextPosition(context.context).y : context.origin.y;
  const double hang = line.GetLeftHangingWidth();
  EnumerateDecorationRuns({fType, context.deviceScale, baseline}, line, overrides,
                          [&](const TDecorationRun& decoration) { Show(context, decoration, hang); });
}

void TDecorator::DrawDecoration(const TLineDrawContext& context, const TRun& run, PLRange glyphs,
                                DRPoint point) const {
  Show(context, GetDecorationRun({fType, context.deviceScale, point.y}, run, glyphs), 0);
}
