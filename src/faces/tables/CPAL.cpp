/*
 * Reads palettes and their colours straight from the table's data. The constructor sets the
 * palette count only for a version it knows, and a count of 0 makes the other lookups end early.
 * Each palette holds its own reference to the data, so it can outlive the table object.
 */
#include "faces/tables/CPAL.h"

namespace {

struct CPALHeader {
  BE16 version;
  BE16 numPaletteEntries;
  BE16 numPalettes;
  BE16 numColorRecords;
  BE32 colorRecordsArrayOffset;
};
static_assert(sizeof(CPALHeader) == 12);

}  // namespace

ColorPaletteTable::ColorPaletteTable(TPLRef<const PLData> cpal) : fData(std::move(cpal)) {
  const auto* const header = TableView(fData).record<CPALHeader>();
  if (header && header->version <= 1) fPaletteCount = header->numPalettes;
}

Array<BE32> ColorPaletteTable::PaletteTypeArray() const {
  const TableView table(fData);
  if (!fPaletteCount || table.header<CPALHeader>().version == 0) return {};
  // This offset comes after one 2-byte index for each palette: with three palettes it is at byte
  // 18.
  const uint32_t offset = table.u32(sizeof(CPALHeader) + sizeof(BE16) * fPaletteCount);
  return offset ? table.array<BE32>(offset, fPaletteCount) : Array<BE32>();
}

uint16_t ColorPaletteTable::IndexOfFirstPaletteWithFlags(uint32_t value, uint32_t mask) const {
  const auto types = PaletteTypeArray();
  for (size_t i = 0; i < types.size(); ++i) {
    // Only the bits in the mask are compared. A value of 2 with a mask of 3 passes over a palette
    // that suits both backgrounds, while a mask of 2 accepts it.
    if ((types[i] & mask) == value) return uint16_t(i);
  }
  return 0;
}

ColorPaletteTable::Palette::Palette(const ColorPaletteTable& table, size_t index) : fData(table.fData) {
  if (!table.fPaletteCount) return;
  const TableView view(fData);
  const auto& header = view.header<CPALHeader>();
  const auto* const first =
      view.record<BE16>(sizeof(CPALHeader) + sizeof(BE16) * (index < table.fPaletteCount ? index : 0));
  if (!first) return;
  // The palette's entry is the index of its first colour, not an offset: 16 means 64 bytes into
  // the colour records.
  fColors = view.array<ColorRecord>(header.colorRecordsArrayOffset + sizeof(ColorRecord) * *first,
                                    header.numPaletteEntries);
}

TPLRef<DRColor> ColorPaletteTable::Palette::ColorForPaletteEntry(size_t entry) const {
  if (entry >= fColors.size()) return nullptr;
  const auto [blue, green, red, alpha] = fColors[entry];
  return PLMake<DRColor>(red / 255.0, green / 255.0, blue / 255.0, alpha / 255.0);
}
