#include "shaping/otl/BASE.h"

#include <algorithm>

namespace OTL {
namespace {

constexpr uint32_t kBaselines[] = {Tag("hang"), Tag("icfb"), Tag("icfl"), Tag("icfr"), Tag("icft"),
                                   Tag("ideo"), Tag("idtp"), Tag("math"), Tag("romn")};

// The tags of all baselines that an axis has; empty when they do not fit.
Array<BE32> BaseTagList(TableView axis) {
  const TableView list = axis.from(axis.u16(0));
  return list.array<BE32>(2, list.u16(0));
}

}  // namespace

BASE::BASE(TableView table) {
  const size_t headerSize = table.u16(2) == 0 ? 8 : 12;
  if (table.u16(0) == 1 && table.holds(0, headerSize)) fTable = table;
}

bool BASE::HasScriptSpecificMetrics() const {
  constexpr size_t kHorizontalAxis = 4, kVerticalAxis = 6;
  for (const size_t axis : {kHorizontalAxis, kVerticalAxis}) {
    const uint16_t offset = fTable.u16(axis);
    if (!offset || !fTable.holds(offset, 4)) continue;
    for (const uint32_t tag : BaseTagList(fTable.from(offset))) {
      if (std::find(std::begin(kBaselines), std::end(kBaselines), tag) == std::end(kBaselines)) return true;
    }
  }
  return false;
}

}  // namespace OTL
