// The line metrics of a face: in font units as its base font keeps them, in points in a sized font.
#pragma once

#include <tracery/DRGeometry.h>

struct StrikeMetrics {
  uint32_t unitsPerEm = 0;  // 0: not computed
  double ascent = 0;
  double descent = 0;  // positive
  double leading = 0;
  double capHeight = 0;
  DRRect bbox;
  DRPoint scale;                    // font units to points
  double slant = 0;                 // what a font unit upwards is to the right, in points
  bool forceAscenderDelta = false;  // accents reach out of the line: default metrics give them room

  void ApplyTransform(const DRAffineTransform& transform);
};
