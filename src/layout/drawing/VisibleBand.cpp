#include "layout/drawing/VisibleBand.h"

#include <algorithm>
#include <cmath>

#include "platform/tracery/DRContext.h"

namespace {

// Shadows, strokes and what programs draw themselves may reach any distance.
bool HasPlainInk(const TAttributes& attributes) {
  return !(attributes.drawing & (TAttributes::kHasShadow | TAttributes::kHasStrokeWidth)) &&
         !(attributes.rareData && attributes.rareData->textEffects);
}

// How far glyphs, ruby and platters may stand out from the baseline.
double ReachOf(const TRun& run) {
  constexpr double kReachOfGlyphs = 8;  // ems; the tallest stacks of Tibetan and Nastaliq take half of it
  const DRAffineTransform shape = run.Font().GetEffectiveMatrix();
  double size = run.Font().GetSize() * std::max(std::hypot(shape.a, shape.b), std::hypot(shape.c, shape.d));
  if (run.attributes.Has(TAttributes::kHasRuby)) size = std::max(size, run.GetAscent());
  return kReachOfGlyphs * size + std::abs(run.attributes.BaselineOffset());
}

// How far positioning has moved a glyph of the run up or down, at most.
double LargestRise(const TRun& run) {
  const TStorageRange& glyphs = run.storageRange;
  double advances = std::abs(run.InitialAdvance().height), origins = 0;
  if (!glyphs.Has(TStorageRange::kHasOrigins) && !glyphs.Has(TStorageRange::kCustomAdvances)) return advances;
  double pen = 0, farthest = 0;
  for (PLIndex i = 0; i < glyphs.Length(); ++i) {
    origins = std::max(origins, std::abs(glyphs.OriginAt(i).y));
    farthest = std::max(farthest, std::abs(pen += glyphs.AdvanceAt(i).height));
  }
  return advances + farthest + origins;
}

}  // namespace

VisibleBand::VisibleBand(DRContext* context) {
  const DRAffineTransform text = DRContextGetTextMatrix(context);
  if (text.b != 0 || !(std::abs(text.d) <= 1) ||
      DRContextGetTextDrawingMode(context) != DRTextDrawingMode::Fill)
    return;
  const DRRect visible = context->visibleRect();
  fBottom = visible.origin.y;
  fTop = visible.origin.y + visible.size.height;
  if (!(std::abs(text.a) <= 1 && std::abs(text.c) <= 1)) return;
  fLeft = visible.origin.x;
  fRight = visible.origin.x + visible.size.width;
}

double VisibleBand::ReachOf(const TLine& line) {
  double rise = 0, reach = 0;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TRun& run = line.RunAt(i);
    if (!HasPlainInk(run.attributes)) return kFar;
    rise += LargestRise(run);
    reach = std::max(reach, rise + ::ReachOf(run));
  }
  return line.Ascent() + line.Descent() + reach;
}

bool VisibleBand::Hides(const TLine& line, double baseline) const {
  const double distance = std::max(fBottom - baseline, baseline - fTop);
  return distance > line.Ascent() + line.Descent() && distance > ReachOf(line);
}

bool VisibleBand::Hides(const TRun& run, double pen) const {
  const double end = pen + run.Width();  // left of the pen where kerning moves it back
  double left = std::min(pen, end), right = std::max(pen, end);
  const auto distance = [&] { return std::max(fLeft - right, left - fRight); };
  if (!(distance() > 0) || !HasPlainInk(run.attributes)) return false;
  const TStorageRange& glyphs = run.storageRange;
  const bool movesBaseline = glyphs.Has(TStorageRange::kCustomAdvances) || run.InitialAdvance().height != 0;
  if (movesBaseline) return false;
  if (glyphs.Has(TStorageRange::kHasOrigins)) {
    pen += run.InitialAdvance().width;
    for (PLIndex i = 0; i < glyphs.Length(); pen += glyphs.AdvanceWidthAt(i++)) {
      left = std::min(left, pen + glyphs.OriginAt(i).x);
      right = std::max(right, pen + glyphs.OriginAt(i).x);
    }
  }
  return ::ReachOf(run) < distance();
}
