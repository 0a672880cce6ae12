#include "faces/tables/PairPositioning.h"

#include "faces/tables/ClassDefTable.h"

namespace OTL {
namespace {

struct PairFormats {
  explicit PairFormats(TableView subtable)
      : first(subtable.u16(PairPosField::kValueFormat1)), second(subtable.u16(PairPosField::kValueFormat2)) {}
  size_t Size() const { return ValueRecord::SizeOf(first) + ValueRecord::SizeOf(second); }
  std::optional<GlyphPair> PairAt(TableView parent, size_t at) const {
    const GlyphPair pair{{parent, at, first}, {parent, at + ValueRecord::SizeOf(first), second}};
    if (!pair.first.Fits() || !pair.second.Fits()) return {};
    return pair;
  }

  uint16_t first, second;
};

// Format 1: a PairSet for each first glyph, sorted by the second one.
std::optional<GlyphPair> FindInPairSet(TableView subtable, size_t coverageIndex, uint16_t second) {
  const PairFormats formats(subtable);
  const uint16_t offset = CountedArray<BE16>(subtable, PairPosField::kPairSetCount)[coverageIndex];
  if (!offset) return {};
  const TableView set = subtable.from(offset);
  const size_t recordSize = sizeof(BE16) + formats.Size();
  const auto recordAt = [&](size_t index) { return ListField::kRecords + index * recordSize; };
  size_t from = 0, end = set.u16(ListField::kCount);
  if (!set.holds(ListField::kRecords, end * recordSize)) return {};
  while (from < end) {
    const size_t middle = (from + end) / 2;
    const uint16_t glyph = set.u16(recordAt(middle));
    if (glyph == second) return formats.PairAt(set, recordAt(middle) + sizeof(BE16));
    (glyph < second ? from : end) = glyph < second ? middle + 1 : middle;
  }
  return {};
}

// Format 2: a row for each class of first glyphs and a column for each class of second ones.
std::optional<GlyphPair> FindByClass(TableView subtable, uint16_t first, uint16_t second) {
  const PairFormats formats(subtable);
  const ClassDefTable rows(TableAt(subtable, PairPosField::kClassDef1Offset)),
      columns(TableAt(subtable, PairPosField::kClassDef2Offset));
  if (!rows || !columns) return {};
  const size_t row = rows.ClassOf(first), column = columns.ClassOf(second);
  const size_t rowCount = subtable.u16(PairPosField::kClass1Count),
               columnCount = subtable.u16(PairPosField::kClass2Count);
  if (row >= rowCount || column >= columnCount) return {};
  return formats.PairAt(subtable,
                        PairPosField::kClass1Records + (row * columnCount + column) * formats.Size());
}

}  // namespace

std::optional<GlyphPair> FindPair(TableView subtable, size_t coverageIndex, uint16_t first, uint16_t second) {
  switch (FormatOf(subtable)) {
    case 1:
      return FindInPairSet(subtable, coverageIndex, second);
    case 2:
      return FindByClass(subtable, first, second);
    default:
      return {};
  }
}

}  // namespace OTL
