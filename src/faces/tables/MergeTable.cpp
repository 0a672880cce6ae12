/*
 * Reads a square matrix of one-byte entries, and the class definitions that choose its rows and
 * columns. The constructor checks all parts first, and a failure leaves the class count at 0,
 * which makes the table false and every entry 0. A caller gets the classes of two neighbouring
 * glyphs and passes them to MergeEntry.
 */
#include "faces/tables/MergeTable.h"

namespace OTL {
namespace {

struct MERGHeader {
  BE16 version;
  BE16 mergeClassCount, mergeDataOffset;
  BE16 classDefCount, offsetToClassDefOffsets;
};
static_assert(sizeof(MERGHeader) == 10);

}  // namespace

MergeTable::MergeTable(const PLData* data) : fData(data) {
  const TableView table(data);
  const auto& header = table.header<MERGHeader>();
  const size_t classCount = header.mergeClassCount;
  const TableView entries = table.part(header.mergeDataOffset, classCount * classCount);
  if (!classCount || !header.mergeDataOffset || !entries) return;

  const auto offsets = table.array<BE16>(header.offsetToClassDefOffsets, header.classDefCount);
  if (header.classDefCount && (!header.offsetToClassDefOffsets || offsets.empty())) return;
  for (const uint16_t offset : offsets) {
    const ClassDefTable classes(table.from(offset));
    if (!classes) {
      fClassDefs.clear();
      return;
    }
    fClassDefs.push_back(classes);
  }
  // Set last, since a count other than 0 declares the table usable.
  fClassCount = header.mergeClassCount;
  fEntries = entries;
}

uint16_t MergeTable::MergeClassForGlyph(uint16_t glyph) const {
  for (const ClassDefTable& classes : fClassDefs) {
    // The first definition that gives a class other than 0 wins, so their order matters.
    if (const uint16_t found = classes.ClassOf(glyph)) return found;
  }
  return 0;
}

uint8_t MergeTable::MergeEntry(uint16_t firstClass, uint16_t secondClass) const {
  const bool inside = firstClass < fClassCount && secondClass < fClassCount;
  // With 3 classes, the pair (2, 1) is at 2 * 3 + 1 = 7. The cast keeps the product of large
  // classes from overflowing int.
  return inside ? fEntries.u8(size_t(firstClass) * fClassCount + secondClass) : 0;
}

}  // namespace OTL
