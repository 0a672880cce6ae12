// Vertical lines are laid out as horizontal ones, and rotated.
#pragma once

#include "platform/tracery/DRPath.h"

// From lines as they are laid out to the page: what is on their right comes to lie below. And back.
constexpr DRAffineTransform kDownThePage{0, -1, 1, 0, 0, 0}, kUpThePage{0, 1, -1, 0, 0, 0};

// A path of the page, in the coordinates of vertical lines.
inline TPLRef<DRPath> CopyLevelPath(const DRPath* path) {
  auto copy = PLMake<DRPath>();
  copy->add(*path, kUpThePage);
  return copy;
}
