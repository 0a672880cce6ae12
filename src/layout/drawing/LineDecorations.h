// Has a line's underlines and strikethroughs drawn by TDecorator, after its text.
#pragma once

#include "layout/decoration/TDecorator.h"
#include "layout/drawing/TLineDrawContext.h"

// The flags are those of TAttributes that occur in the line. With an observer nothing is drawn; it and the
// overrides may be null.
void DrawDecorations(const TLine& line, const TLineDrawContext& drawing, uint8_t flags,
                     const DecorationOverrides* overrides = nullptr,
                     const TDecoratorObserver* observer = nullptr);
