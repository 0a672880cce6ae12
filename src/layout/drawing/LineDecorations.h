// Has a line's underlines and strikethroughs drawn by TDecorator, after its text.
#pragma once

#include "layout/decoration/TDecorator.h"
#include "layout/drawing/TLineDrawContext.h"

// What parts of the line have in place of their own decorations.
struct OverriddenDecorations {
  DecorationOverrides underlines, strikethroughs;
};

// The flags are those of TAttributes that occur in the line. With an observer nothing is drawn; it and the
// overrides may be null.
void DrawDecorations(const TLine& line, const TLineDrawContext& drawing, uint8_t flags,
                     const OverriddenDecorations* overrides = nullptr,
                     const TDecoratorObserver* observer = nullptr);
