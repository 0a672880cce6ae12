/*
 * Finds the value record of a single adjustment subtable, where format 1 has one record for all
 * covered glyphs and format 2 one for each coverage index.
 */
#include "faces/tables/ValueRecord.h"

namespace OTL {
namespace {

struct SinglePosFormat1 : SubtableHeader {
  BE16 valueFormat;
};
struct SinglePosFormat2 : SinglePosFormat1 {
  BE16 valueCount;
};
static_assert(sizeof(SinglePosFormat1) == 6 && sizeof(SinglePosFormat2) == 8);

}  // namespace

std::optional<ValueRecord> FindSinglePosValue(TableView subtable, size_t coverageIndex) {
  const auto& header = subtable.header<SinglePosFormat1>();
  const uint16_t format = header.valueFormat;
  std::optional<ValueRecord> value;
  if (header.format == 1) {
    value.emplace(subtable, sizeof(header), format);
  } else if (header.format == 2 && coverageIndex < subtable.header<SinglePosFormat2>().valueCount) {
    // With two fields a record takes 4 bytes, so coverage index 3 is at 8 + 12 = 20.
    value.emplace(subtable, sizeof(SinglePosFormat2) + coverageIndex * ValueRecord::SizeOf(format), format);
  }
  // Value does not call Fits itself, so a record that runs past the subtable is dropped here.
  if (value && !value->Fits()) value.reset();
  return value;
}

}  // namespace OTL
