// Boolean operations and stroking on paths, filled by the nonzero winding rule. The results are polygons.
#pragma once

#include <vector>

#include "platform/tracery/DRPath.h"

enum class DRLineJoin { Miter, Round };

// The area that a pen of this width covers, with butt caps.
TPLRef<DRPath> DRPathStroked(const DRPath* path, DRFloat width, DRLineJoin join, DRFloat miterLimit);
TPLRef<DRPath> DRPathUnited(const DRPath* a, const DRPath* b);
TPLRef<DRPath> DRPathSubtracted(const DRPath* from, const DRPath* path);
// The parts that hang together, each with its outer contour first and its holes after it.
std::vector<TPLRef<DRPath>> DRPathComponents(const DRPath* path);
