// Sets a drawing context's state from text attributes.
#include "platform/bedrock/KXShadow.h"
#include "platform/tracery/DRContext.h"
#include "text/StringAttributes.h"
#include "text/TAttributes.h"

namespace {

void SetStroke(DRContext* context, double width) {
  if (!(width > 0) && !(width < 0)) return DRContextSetTextDrawingMode(context, DRTextDrawingMode::Fill);
  DRContextSetTextDrawingMode(context, width > 0 ? DRTextDrawingMode::Stroke : DRTextDrawingMode::FillStroke);
  DRContextSetLineWidth(context, std::abs(width));
}

}  // namespace

void TAttributes::SetFillColor(DRContext* context, PLTypeRef color) {
  const auto* const own = color ? PLCast<DRColor>(color) : DRColorGetBlack();
  if (own) DRContextSetFillColor(context, own);
}

void TAttributes::SetStrokeColor(DRContext* context, PLTypeRef color) {
  const auto* const own = color ? PLCast<DRColor>(color) : DRColorGetBlack();
  if (own) DRContextSetStrokeColor(context, own);
}

double TAttributes::GetStrokeWidth() const {
  if (!(drawing & kHasStrokeWidth)) return 0;
  const double percent = NumberOf(fDictionary->value(kQLStrokeWidthAttributeName)).value_or(0);
  return Font().GetSize() * 0.01 * percent;
}

bool TAttributes::SetContextAttributes(DRContext* context) const {
  Font().SetInContext(context);
  if (drawing == kForegroundFromContext) return false;
  DRContextSaveGState(context);
  if (!(drawing & kForegroundFromContext)) SetFillColor(context, foregroundColor);
  if (drawing & kHasStrokeWidth) {
    SetStroke(context, GetStrokeWidth());
    PLTypeRef color = GetStrokeColor(fDictionary);
    SetStrokeColor(context, color ? color : foregroundColor.get());
  }
  if (const auto* const own = PLCast<KXShadow>(shadow))
    DRContextSetShadow(context, own->shadowOffset, own->shadowBlurRadius, own->shadowColor);
  return true;
}

bool TAttributes::SetContextAttributesForBackground(DRContext* context) const {
  if (!(decoration & kHasBackgroundColor)) return false;
  DRContextSaveGState(context);
  SetFillColor(context, GetBackgroundColor(fDictionary));
  DRContextSetShadow(context, {}, 0, nullptr);
  return true;
}
