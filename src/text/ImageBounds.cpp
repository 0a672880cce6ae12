#include "text/ImageBounds.h"

#include <cmath>

#include "core/TInlineVector.h"
#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

void MovePen(const TStorageRange& glyphs, PLRange range, double& x, double& y) {
  x += glyphs.GetWidth(range);
  if (!glyphs.Storage()->_advances) return;
  for (PLIndex i = range.location; i < range.end(); ++i) y += glyphs.AdvanceAt(i).height;
}

}  // namespace

DRRect TRun::GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const {
  if (!range.isWithin(GlyphCount())) return DRRectNull;
  if (range.length == 0) return {};
  MovePen(storageRange, {0, range.location}, x, y);
  const double baseline = attributes.BaselineOffset();
  TInlineVector<DRPoint, 30> points;
  points.reserve(size_t(range.length));
  for (PLIndex i = range.location; i < range.end(); ++i) {
    const DRPoint origin = storageRange.OriginAt(i);
    const DRSize advance = storageRange.AdvanceAt(i);
    points.push_back({x + origin.x, y + baseline + origin.y});
    x += advance.width;
    y += advance.height;
  }
  if (rareData && rareData->stretchFactors.size() >= size_t(range.end())) {
    const DRSize* const factors = rareData->stretchFactors.data() + range.location;
    return storageRange.GetImageBounds(Font(), context, range, points.data(), factors);
  }
  const TInlineVector<DRSize, 30> unstretched(points.size(), DRSize{1, 1});
  return storageRange.GetImageBounds(Font(), context, range, points.data(), unstretched.data());
}

DRRect GetInkBounds(const TRun& run, DRContext* context, PLRange range, double& x, double& y) {
  const DRRect glyphs = run.GetImageBounds(context, range, x, y);
  const double outside = std::abs(run.attributes.GetStrokeWidth()) / 2;
  return outside > 0 && !DRRectIsEmpty(glyphs) ? DRRectInset(glyphs, -outside, -outside) : glyphs;
}

DRRect InkInContext(DRRect ink, const TLine& line, DRContext* context) {
  if (!context) return ink;
  DRAffineTransform matrix = DRContextGetTextMatrix(context);
  if (!line.Has(TLine::kLineTransformed)) {
    // Letters that lie on their sides are about as high as upright ones.
    const bool isUpright = std::abs(matrix.b) <= std::abs(matrix.d);
    matrix = {1, 0, isUpright ? matrix.c : 0, isUpright ? matrix.d : 1, matrix.tx, matrix.ty};
  }
  return DRRectApplyAffineTransform(ink, matrix);
}

DRRect TLine::GetImageBounds(DRContext* context, PLRange range) const {
  DRRect bounds;
  double x = 0, y = 0;
  PLIndex before = 0;
  for (const QLRun* object : fRuns) {
    const TRun& run = object->run();
    const DRSize initialAdvance = run.InitialAdvance();
    x += initialAdvance.width;
    y += initialAdvance.height;
    const PLRange part = PLRangeIntersection(range, {before, run.GlyphCount()});
    if (part.length > 0) {
      double runX = x, runY = y;
      const DRRect ink = GetInkBounds(run, context, {part.location - before, part.length}, runX, runY);
      if (DRRectIsNull(ink)) return DRRectNull;
      if (DRRectIsEmpty(bounds)) {
        bounds = ink;
      } else if (!DRRectIsEmpty(ink)) {
        bounds = DRRectUnion(bounds, ink);
      }
    }
    MovePen(run.storageRange, {0, run.GlyphCount()}, x, y);
    before += run.GlyphCount();
  }
  bounds.origin.x -= GetLeftHangingWidth();
  return bounds;
}

double GetOpticalBoundsAdjustment(LeftOrRight side, const TRun& run, PLIndex glyph) {
  double x = 0, y = 0;
  // Without ruby and platters, whose place depends on what hangs over the margin.
  const DRRect ink = run.TRun::GetImageBounds(nullptr, {glyph, 1}, x, y);
  const double left = x - run.storageRange.AdvanceWidthAt(glyph);
  return side == LeftOrRight::Left ? ink.origin.x - left : x - (ink.origin.x + ink.size.width);
}
