#include "faces/tables/MergeTable.h"

namespace OTL {
namespace {

struct MERGHeaderField {
  static constexpr size_t kMergeClassCount = 2, kMergeDataOffset = 4, kClassDefCount = 6,
                          kOffsetToClassDefOffsets = 8;
};

}  // namespace

MergeTable::MergeTable(const PLData* data) : fData(data) {
  const TableView table(data);
  const uint16_t classCount = table.u16(MERGHeaderField::kMergeClassCount);
  const uint16_t entriesOffset = table.u16(MERGHeaderField::kMergeDataOffset);
  const uint16_t classDefCount = table.u16(MERGHeaderField::kClassDefCount);
  const TableView entries = table.part(entriesOffset, size_t(classCount) * classCount);
  if (!classCount || !entriesOffset || !entries) return;

  const uint16_t classDefsOffset = table.u16(MERGHeaderField::kOffsetToClassDefOffsets);
  const auto offsets = table.array<BE16>(classDefsOffset, classDefCount);
  if (classDefCount && (!classDefsOffset || offsets.empty())) return;
  for (const uint16_t offset : offsets) {
    const ClassDefTable classes(table.from(offset));
    if (!classes) {
      fClassDefs.clear();
      return;
    }
    fClassDefs.push_back(classes);
  }
  fClassCount = classCount;
  fEntries = entries;
}

uint16_t MergeTable::MergeClassForGlyph(uint16_t glyph) const {
  for (const ClassDefTable& classes : fClassDefs) {
    if (const uint16_t found = classes.ClassOf(glyph)) return found;
  }
  return 0;
}

uint8_t MergeTable::MergeEntry(uint16_t firstClass, uint16_t secondClass) const {
  const bool inside = firstClass < fClassCount && secondClass < fClassCount;
  return inside ? fEntries.u8(size_t(firstClass) * fClassCount + secondClass) : 0;
}

}  // namespace OTL
