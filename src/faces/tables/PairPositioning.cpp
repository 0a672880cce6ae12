/*
 * Looks up the two value records for a pair of adjacent glyphs, by the format of the subtable.
 * Format 1 uses the coverage index to choose a PairSet and searches that for the second glyph;
 * format 2 ignores the index and goes by the classes of both glyphs. Both leave it to PairFormats
 * to place the records, and an unknown format gives no pair.
 */
#include "faces/tables/PairPositioning.h"

#include "faces/tables/ClassDefTable.h"

namespace OTL {
namespace {

struct PairPosFormat1 : SubtableHeader {  // the PairSets follow
  BE16 valueFormat1, valueFormat2;
};
struct PairPosFormat2 : PairPosFormat1 {
  BE16 classDef1Offset, classDef2Offset;
  BE16 class1Count, class2Count;
};
static_assert(sizeof(PairPosFormat1) == 8 && sizeof(PairPosFormat2) == 16);

struct PairFormats {
  uint16_t first, second;

  size_t Size() const { return ValueRecord::SizeOf(first) + ValueRecord::SizeOf(second); }
  // The second record lies directly behind the first, whose size depends on its format. The
  // position counts from parent: the PairSet in format 1, the subtable in format 2.
  std::optional<GlyphPair> PairAt(TableView parent, size_t at) const {
    const GlyphPair pair{{parent, at, first}, {parent, at + ValueRecord::SizeOf(first), second}};
    if (!pair.first.Fits() || !pair.second.Fits()) return {};
    return pair;
  }
};

// Format 1: a PairSet for each first glyph, sorted by the second one.
std::optional<GlyphPair> FindInPairSet(TableView subtable, size_t coverageIndex, uint16_t second) {
  const auto& header = subtable.header<PairPosFormat1>();
  const PairFormats formats{header.valueFormat1, header.valueFormat2};
  const uint16_t offset = CountedArray<BE16>(subtable, sizeof(header))[coverageIndex];
  if (!offset) return {};
  const TableView set = subtable.from(offset);
  // With two bytes of values a record takes 4, so record 3 starts at 14 and its values at 16.
  const size_t recordSize = sizeof(BE16) + formats.Size();
  const auto recordAt = [&](size_t index) { return sizeof(BE16) + index * recordSize; };
  size_t from = 0, end = CountOf(set);
  // Checking the whole array once lets the search read any record in it.
  if (!set.holds(recordAt(0), end * recordSize)) return {};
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
  const auto& header = subtable.header<PairPosFormat2>();
  const ClassDefTable rows(subtable.from(header.classDef1Offset)),
      columns(subtable.from(header.classDef2Offset));
  if (!rows || !columns) return {};
  const size_t row = rows.ClassOf(first), column = columns.ClassOf(second);
  if (row >= header.class1Count || column >= header.class2Count) return {};
  const PairFormats formats{header.valueFormat1, header.valueFormat2};
  // Rows are stored one after another: with 5 columns and 2 bytes a cell, row 2 and column 3 make
  // cell 13, at 16 + 26 = 42.
  return formats.PairAt(subtable, sizeof(header) + (row * header.class2Count + column) * formats.Size());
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
