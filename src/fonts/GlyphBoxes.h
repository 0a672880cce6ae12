// The union of glyph bounding boxes.
#pragma once

#include <tracery/DRGeometry.h>

// The box around all of them. Glyphs that show nothing add nothing.
DRRect UnionOfBoxes(const DRRect* boxes, long count);
