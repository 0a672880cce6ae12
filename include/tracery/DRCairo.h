// Drawing into a program's own cairo context: a window, a pixel buffer, a document of many pages.
#pragma once

#include <tracery/DRContext.h>

struct _cairo;  // cairo_t

extern "C" {
// Tracery's y axis points up and cairo's down: the point (x, y) of the new context is (x, height - y) in the
// user space of `cairo`. So with the height of the widget or page, the origin is its lower left corner.
//
// Each drawing goes by the matrix, clip and device scale that `cairo` has at that moment, is complete when
// the call returns, and leaves the state and the path of `cairo` as they were. Calls to both may therefore be
// mixed, cairo_show_page too; only a transparency layer must end before cairo's matrix changes. In PDF and
// other vector surfaces text stays text. The offset and blur of shadows are in the user space of `cairo`.
//
// The context holds a reference to `cairo`. Null when that is null or in an error state.
PL_EXPORT DRContextRef DRCairoContextCreate(struct _cairo* cairo, DRFloat height);
}
