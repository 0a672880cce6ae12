// A colour in sRGB.
#pragma once

#include <tracery/DRContext.h>

#include "platform/plinth/PLObject.h"

struct DRColor final : PLTyped<DRColor> {
  static constexpr PLType kType{"DRColor"};

  // Components outside 0 to 1 become the nearest that are inside.
  constexpr DRColor(DRFloat red, DRFloat green, DRFloat blue, DRFloat alpha, int32_t count = 1)
      : PLTyped(count),
        red(Limited(red)),
        green(Limited(green)),
        blue(Limited(blue)),
        alpha(Limited(alpha)) {}

  const DRFloat red, green, blue, alpha;

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;

 private:
  static constexpr DRFloat Limited(DRFloat value) { return value > 0 ? (value < 1 ? value : 1) : 0; }
};

const DRColor* DRColorGetBlack();
