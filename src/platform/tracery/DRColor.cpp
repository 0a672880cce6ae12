#include "platform/tracery/DRColor.h"

#include <bit>

bool DRColor::equal(const PLObject& other) const {
  const auto& color = static_cast<const DRColor&>(other);
  return red == color.red && green == color.green && blue == color.blue && alpha == color.alpha;
}

uint64_t DRColor::hash() const {
  uint64_t hash = 0;
  for (const DRFloat component : {red, green, blue, alpha}) {
    hash = (hash ^ std::bit_cast<uint64_t>(component)) * 0x9e3779b97f4a7c15;
    hash ^= hash >> 32;
  }
  return hash;
}

const DRColor* DRColorGetBlack() {
  static constinit const DRColor black{0, 0, 0, 1, PLObject::kConstant};
  return &black;
}

DRColorRef DRColorCreateSRGB(DRFloat red, DRFloat green, DRFloat blue, DRFloat alpha) {
  return new DRColor(red, green, blue, alpha);
}

bool DRColorGetComponents(DRColorRef color, DRFloat components[4]) {
  if (!PLCast<DRColor>(color) || !components) return false;
  components[0] = color->red;
  components[1] = color->green;
  components[2] = color->blue;
  components[3] = color->alpha;
  return true;
}
