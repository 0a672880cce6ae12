#include "layout/drawing/LineDecorations.h"

#include "layout/model/TLine.h"

void DrawDecorations(const TLine& line, const TLineDrawContext& drawing, uint8_t flags,
                     const DecorationOverrides* overrides, const TDecoratorObserver* observer) {
  if (flags & TAttributes::kHasUnderline)
    TDecorator(QLLineDecorationType::Underline, observer).DrawDecoration(drawing, line, overrides);
  if (flags & TAttributes::kHasStrikethrough)
    TDecorator(QLLineDecorationType::Strikethrough, observer).DrawDecoration(drawing, line, overrides);
}
