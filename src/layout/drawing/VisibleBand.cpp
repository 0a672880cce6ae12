#include "layout/drawing/VisibleBand.h"

#include <cmath>

#include "platform/tracery/DRContext.h"

namespace {

// Whether nothing but its glyphs, decorations and background are drawn, and those in their usual positions.
bool HasPlainInk(const TRun& run) {
  const TAttributes& attributes = run.attributes;
  return !attributes.Has(TAttributes::kSpecialRun) && !attributes.textMatrix &&
         !(attributes.drawing & (TAttributes::kHasShadow | TAttributes::kHasStrokeWidth)) &&
         !(attributes.rareData && attributes.rareData->textEffects) && !run.Font().GetMatrix() &&
         !(run.rareData && !run.rareData->stretchFactors.empty());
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

// Documents keep all their text, also what the clip hides.
VisibleBand::VisibleBand(DRContext* context) {
  const DRAffineTransform text = DRContextGetTextMatrix(context);
  if (DRContextGetType(context) != DRContextType::Bitmap || text.b != 0 || !(std::abs(text.d) <= 1) ||
      DRContextGetTextDrawingMode(context) != DRTextDrawingMode::Fill)
    return;
  const DRRect visible = context->visibleRect();
  fBottom = visible.origin.y;
  fTop = visible.origin.y + visible.size.height;
}

bool VisibleBand::Hides(const TLine& line, double baseline) const {
  constexpr double kReachOfGlyphs = 8;  // ems; the tallest stacks of Tibetan and Nastaliq take half of it
  const double distance = std::max(fBottom - baseline, baseline - fTop) - line.Ascent() - line.Descent();
  if (!(distance > 0) || line.Has(TLine::kLineTransformed)) return false;
  double rise = 0;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TRun& run = line.RunAt(i);
    rise += LargestRise(run);
    const double reach = kReachOfGlyphs * run.Font().GetSize() + std::abs(run.attributes.BaselineOffset());
    if (!HasPlainInk(run) || !(rise + reach < distance)) return false;
  }
  return true;
}
