#include "faces/tables/ValueRecord.h"

namespace OTL {

std::optional<ValueRecord> FindSinglePosValue(TableView subtable, size_t coverageIndex) {
  const uint16_t format = subtable.u16(SinglePosField::kValueFormat);
  std::optional<ValueRecord> value;
  if (FormatOf(subtable) == 1) {
    value.emplace(subtable, SinglePosField::kValueOfFormat1, format);
  } else if (FormatOf(subtable) == 2 && coverageIndex < subtable.u16(SinglePosField::kValueCount)) {
    value.emplace(subtable, SinglePosField::kValueRecords + coverageIndex * ValueRecord::SizeOf(format),
                  format);
  }
  if (value && !value->Fits()) value.reset();
  return value;
}

}  // namespace OTL
