#include "faces/tables/GDEF.h"

namespace OTL {
namespace {

constexpr uint16_t kVariationIndexFormat = 0x8000;

// The header of the given minor version.
size_t HeaderSize(uint16_t minorVersion) { return minorVersion < 2 ? 12 : minorVersion == 2 ? 14 : 18; }

}  // namespace

GDEF::GDEF(TableView table) {
  const uint16_t minorVersion = MinorVersionOf(table);
  if (MajorVersionOf(table) != 1 || !table.holds(0, HeaderSize(minorVersion))) return;
  fTable = table;
  if (const uint16_t offset = table.u16(GDEFHeaderField::kGlyphClassDefOffset))
    fGlyphClasses = ClassDefTable(table.from(offset));
  fHasMarkGlyphSets = minorVersion >= 2;
  if (minorVersion >= 3 && table.u32(GDEFHeaderField::kItemVarStoreOffset))
    fItemVariationStore.Initialize(table.from(table.u32(GDEFHeaderField::kItemVarStoreOffset)));
}

ClassDefTable GDEF::MarkAttachmentClasses() const {
  const uint16_t offset = fTable.u16(GDEFHeaderField::kMarkAttachClassDefOffset);
  return offset ? ClassDefTable(fTable.from(offset)) : ClassDefTable();
}

Coverage GDEF::MarkFilteringSet(uint16_t index) const {
  if (!fHasMarkGlyphSets || !fTable.u16(GDEFHeaderField::kMarkGlyphSetsDefOffset)) return {};
  const TableView sets = TableAt(fTable, GDEFHeaderField::kMarkGlyphSetsDefOffset);
  const auto offsets = CountedArray<BE32>(sets, MarkGlyphSetsField::kCount);
  return index < offsets.size() ? Coverage(sets.from(offsets[index]), Coverage::Init::SearchOnly)
                                : Coverage();
}

void GDEF::AddGlyphsIgnoredByLookupTable(const LookupTable& lookup, GlyphBits ignored) const {
  const uint16_t flag = lookup.Flag();
  // The flag for a class is the bit with the number of the class.
  const uint16_t classes = flag & (kIgnoreBaseGlyphs | kIgnoreLigatures | kIgnoreMarks);
  fGlyphClasses.Iterate([&](uint16_t first, uint16_t last, uint16_t value) {
    if (value < 16 && classes >> value & 1) AddGlyphs(ignored, first, last);
  });
  if (flag & kIgnoreMarks || !(flag & (kUseMarkFilteringSet | kMarkAttachmentType))) return;

  AllGlyphBits marks{};
  fGlyphClasses.PopulateGlyphClassBitmap(kMarkGlyph, marks);
  if (flag & kUseMarkFilteringSet) {
    if (!fHasMarkGlyphSets) return;
    const Coverage kept = MarkFilteringSet(lookup.MarkFilteringSet());
    ForEachGlyph(marks, [&](uint16_t mark) {
      if (!kept.Search(mark)) AddGlyphs(ignored, mark, mark);
    });
  } else if (const ClassDefTable attachment = MarkAttachmentClasses()) {
    ForEachGlyph(marks, [&](uint16_t mark) {
      if (attachment.ClassOf(mark) != flag >> 8) AddGlyphs(ignored, mark, mark);
    });
  }
}

double GDEF::DeltaValue(TableView parent, uint16_t deviceOffset,
                        ItemVariationStore::Coordinates coordinates) const {
  if (!deviceOffset) return 0;
  const TableView device = parent.from(deviceOffset);
  if (device.u16(VariationIndexField::kDeltaFormat) != kVariationIndexFormat) return 0;
  return fItemVariationStore.ValueForDeltaSet(device.u16(VariationIndexField::kOuterIndex),
                                              device.u16(VariationIndexField::kInnerIndex), coordinates);
}

}  // namespace OTL
