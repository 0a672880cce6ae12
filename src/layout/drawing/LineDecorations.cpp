#include "layout/drawing/LineDecorations.h"

#include "text/TLine.h"

void DrawDecorations(const TLine& line, const TLineDrawContext& drawing, uint8_t flags,
                     const DecorationOverrides* overrides, const TDecoratorObserver* observer) {
  for (const auto type : {QLLineDecorationType::Underline, QLLineDecorationType::Strikethrough})
    if (flags & TAttributes::kDecorations[size_t(type)].flag)
      TDecorator(type, observer).DrawDecoration(drawing, line, overrides);
}
