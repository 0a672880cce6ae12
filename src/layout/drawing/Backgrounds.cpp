#include "layout/drawing/Backgrounds.h"

#include <quillet/QLRun.h>

#include <algorithm>
#include <cmath>

#include "layout/geometry/VisibleGlyphs.h"
#include "platform/tracery/DRContextText.h"
#include "text/TLine.h"

DRRect TRun::GetBackgroundRect(PLRange glyphs) const {
  const double initial = InitialAdvance().width, width = storageRange.GetWidth(glyphs);
  const auto [ascent, descent] =
      line ? line->GetBackgroundHeights()
           : TLine::BackgroundHeights{GetAscent(), std::max(GetDescent(), Font().GetWindowsDescent())};
  const DRSize size{glyphs.location > 0 ? width : width + initial, ascent + descent};
  return {{glyphs.location > 0 ? initial + storageRange.GetWidth({0, glyphs.location}) : 0, -descent}, size};
}

void TRun::DrawBackground(DRContext* context, PLRange range, const TAttributes* given) const {
  Backgrounds(context).Add(*this, range, given ? *given : attributes);
}

// Leaves out the blank sides that hang over the margins, and perhaps the white space at the end of the line.
DRRect Backgrounds::Trimmed(DRRect rect, const TLine& line, bool trimsWhitespace) {
  if (!fBlankEnds) {
    const TLine::BlankEnds blank = line.GetBlankEnds();
    fBlankEnds = {line.GetLeftWhitespaceGlyphCountAndWidth().second > 0 ? 0 : blank.left,
                  line.GetRightWhitespaceGlyphCountAndWidth().second > 0 ? 0 : blank.right,
                  line.GetTrailingWhitespace().width};
  }
  auto [left, right, whitespace] = *fBlankEnds;
  if (trimsWhitespace) {
    double& end = line.Has(TLine::kLineRightToLeftParagraph) ? left : right;
    end = std::max(end, whitespace);
  }
  return DRRectIntersection(rect, {{left - line.GetLeftHangingWidth(), rect.origin.y},
                                   {line.Width() - left - right, rect.size.height}});
}

namespace {

// Backgrounds of neighbours neither overlap nor leave a gap when all end where a pixel does.
DRRect FittedToPixels(DRRect rect, const DRAffineTransform& toDevice) {
  constexpr double kTolerance = 1e-6;  // a half turn has a sine
  const auto isZero = [](double value) { return std::abs(value) < kTolerance; };
  const bool isAligned =
      (isZero(toDevice.b) && isZero(toDevice.c)) || (isZero(toDevice.a) && isZero(toDevice.d));
  if (!isAligned) return rect;  // no side of it lies along pixels
  const DRRect device = DRRectApplyAffineTransform(rect, toDevice);
  const auto fit = [](double side) { return std::floor(side + kTolerance); };
  const double left = fit(device.origin.x), right = fit(device.origin.x + device.size.width);
  const double bottom = fit(device.origin.y), top = fit(device.origin.y + device.size.height);
  return DRRectApplyAffineTransform({{left, bottom}, {right - left, top - bottom}},
                                    DRAffineTransformInvert(toDevice));
}

bool IsContinuedBy(const DRRect& rect, const DRRect& next) {
  constexpr double kTolerance = 1e-6;
  return rect.origin.y == next.origin.y && rect.size.height == next.size.height &&
         std::abs(rect.origin.x + rect.size.width - next.origin.x) < kTolerance;
}

}  // namespace

void Backgrounds::Add(const TRun& run, PLRange glyphs, const TAttributes& attributes, double left,
                      double right) {
  if (!(attributes.decoration & TAttributes::kHasBackgroundColor)) return;
  DRRect rect = run.GetBackgroundRect(glyphs);
  if (const TRun::Positions* const inLine = run.GetPositions()) rect.origin.x += inLine->offset.width;
  const double end = std::min(rect.origin.x + rect.size.width, right);
  rect.origin.x = std::max(rect.origin.x, left);
  rect.size.width = end - rect.origin.x;
  const bool trimsWhitespace = attributes.decoration & TAttributes::kTrimsWhitespaceBackground;
  if (run.line && (trimsWhitespace || run.line->Has(TLine::kLineComposition)))
    rect = Trimmed(rect, *run.line, trimsWhitespace);
  if (DRRectIsNull(rect)) return;

  const auto color = [](const TAttributes& of) {
    return TAttributes::GetBackgroundColor(of.GetDictionary());
  };
  if (fAttributes && IsContinuedBy(fRect, rect) && PLEqual(color(*fAttributes), color(attributes))) {
    fRect.size.width += rect.size.width;
    return;
  }
  Fill();
  fAttributes = &attributes;
  fRect = rect;
}

void Backgrounds::Fill() const {
  if (!fAttributes || !fAttributes->SetContextAttributesForBackground(fContext)) return;
  DRRect rect = fRect;
  if (DRContextHasFlippedText(fContext)) rect.origin.y = -rect.origin.y - rect.size.height;
  const DRPoint pen = DRContextGetTextPosition(fContext);
  rect = DRRectOffset(rect, pen.x, pen.y);
  if (DRContextGetType(fContext) != DRContextType::PDF)  // which has no pixels
    rect = FittedToPixels(rect, DRContextGetUserSpaceToDeviceSpaceTransform(fContext));
  DRContextFillRect(fContext, rect);
  DRContextRestoreGState(fContext);
}

namespace {

struct Heights {
  double ascent, descent;
};

Heights BackgroundHeightsOf(const TFont& font, bool isVertical) {
  if (isVertical) return {font.GetAscent(), font.GetDescent()};
  double ascent, descent, leading;
  font.GetDefaultMetrics(ascent, descent, leading);
  return {ascent, font.GetWindowsDescent()};
}

DRRect BackgroundBounds(const TRun& run, PLRange glyphs) {
  const TLine& line = *run.line;
  double x = run.InitialAdvance().width - line.GetLeftHangingWidth();
  for (PLIndex i = 0; i < line.RunCount() && &line.RunAt(i) != &run; ++i)
    x += line.RunAt(i).storageRange.Width() + line.RunAt(i).InitialAdvance().width;
  x += run.storageRange.GetWidth({0, glyphs.location});

  const auto [ascent, descent] = BackgroundHeightsOf(run.Font(), line.Has(TLine::kLineVertical));
  const double lowest = run.rareData ? run.rareData->crossStreamMinimum : 0;
  const double highest = run.rareData ? run.rareData->crossStreamMaximum : 0;
  const double below = descent - lowest;
  const double y = run.InitialAdvance().height + run.attributes.BaselineOffset();
  return {{x, y - below}, {run.storageRange.GetWidth(glyphs), highest + ascent + below}};
}

}  // namespace

DRRect QLRunGetBackgroundBounds(QLRunRef object, PLRange range) {
  if (!object || !object->run().line) return DRRectNull;
  const auto glyphs = VisibleGlyphs(object->run()).ToRun(range);
  return glyphs ? BackgroundBounds(object->run(), *glyphs) : DRRectNull;
}
