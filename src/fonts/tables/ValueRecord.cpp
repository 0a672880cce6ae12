#include "fonts/tables/ValueRecord.h"

namespace OTL {

std::optional<ValueRecord> FindSinglePosValue(TableView subtable, size_t coverageIndex) {
  const uint16_t format = subtable.u16(4);
  std::optional<ValueRecord> value;
  if (subtable.u16(0) == 1) {
    value.emplace(subtable, 6, format);
  } else if (subtable.u16(0) == 2 && coverageIndex < subtable.u16(6)) {
    value.emplace(subtable, 8 + coverageIndex * ValueRecord::SizeOf(format), format);
  }
  if (value && !value->Fits()) value.reset();
  return value;
}

}  // namespace OTL
