// The position and thickness of underlines and strikethroughs, from the font and the text's attributes.
#pragma once

#include <quillet/QLLineDecoration.h>

#include <optional>

#include "text/TRun.h"

// Weight, kind and pattern of a decoration, from QLDecorationStyle.
struct DecorationStyle {
  uint32_t word = 0;

  uint32_t Weight() const { return word & 7; }
  bool IsDouble() const { return word & 8; }
  // Across the line. Two lines have a gap between them, all as thick.
  double Breadth(double thickness) const { return (IsDouble() ? 3 : 1) * thickness; }
  uint32_t LineStyle() const { return word & 0xFF; }
  uint32_t Pattern() const { return word & 0x700; }
  friend bool operator==(const DecorationStyle&, const DecorationStyle&) = default;
};

struct DecorationAttributes {
  DecorationStyle style;
  double position;  // of its middle, above the baseline
  double thickness;
  double doubleLineOffset;  // 0 for a single line
  // Drawn on the other side of the baseline, as far from it: underlines of Japanese and Korean columns.
  bool isMirrored = false;
};

// None when the attributes, which may be others than the run's own, ask for no such decoration. Lines are
// fitted to the pixels, of which the scale has so many a point, for a baseline at that height.
std::optional<DecorationAttributes> GetDecorationAttributes(double scale, const TRun& run,
                                                            const TAttributes& attributes, double baseline,
                                                            QLLineDecorationType type);
