#include "layout/drawing/LineDecorations.h"

#include "layout/model/TLine.h"

void DrawDecorations(const TLine& line, const TLineDrawContext& drawing, DRPoint start, uint8_t flags,
                     const OverriddenDecorations* overrides, const TDecoratorObserver* observer) {
  const auto draw = [&](QLLineDecorationType type, const DecorationOverrides* ofType) {
    if (!observer) DRContextSetTextPosition(drawing.context, start.x, start.y);
    TDecorator(type, observer).DrawDecoration(drawing, line, ofType);
  };
  if (flags & TAttributes::kHasUnderline)
    draw(QLLineDecorationType::Underline, overrides ? &overrides->underlines : nullptr);
  if (flags & TAttributes::kHasStrikethrough)
    draw(QLLineDecorationType::Strikethrough, overrides ? &overrides->strikethroughs : nullptr);
}
