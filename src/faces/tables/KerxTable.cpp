/*
 * Reads 'kerx' tables and gives the kerning of glyph pairs or the state machine of a subtable. The
 * constructor checks the version and, where the version has glyph bitmaps, walks over the
 * subtables to find the bitmaps behind the last one. SubtableAt checks one subtable's length, and
 * HoldsFormatHeader must succeed before the reader for its format is built. An invalid table has
 * no header, so IsValid comes before any other call.
 */
#include "faces/tables/KerxTable.h"

namespace {

struct KerxPairsHeader {
  BE32 nPairs;
  BE32 searchHints[3];
};

// Both values stand for a subtable without a bitmap.
bool IsBitmapOffset(uint32_t offset) { return offset != 0 && offset != UINT32_MAX; }

// The offset counts from the subtable's header and not from its body.
TVXTLookupTable KerxLookupAt(const KerxSubtable& subtable, uint32_t offset) {
  TVXTLookupTable lookup(subtable.data.from(offset));
  lookup.PrepareSearches();
  return lookup;
}

}  // namespace

KerxTable::KerxTable(TableView table, size_t glyphCount)
    : fHeader(table.record<Header>()),
      fSubtables(table.from(sizeof(Header))),
      fBitmapSize((std::min<size_t>(glyphCount, 0x10000) + 7) / 8) {
  if (fHeader && (fHeader->version < kFirstVersion || fHeader->version > kWithTuples)) fHeader = nullptr;
  if (!fHeader || fHeader->version < kWithBitmaps) return;

  size_t end = 0;
  for (size_t i = 0; i < SubtableCount(); ++i) {
    const auto subtable = SubtableAt(end);
    // The bitmaps cannot be found past a broken subtable, so the whole table becomes invalid. In
    // version 2 nothing is walked here, and a caller meets the broken subtable only on reaching
    // it.
    if (!subtable) {
      fHeader = nullptr;
      return;
    }
    end += subtable->length;
  }
  // When one bitmap does not fit, none is trusted.
  const TableView bitmaps = fSubtables.from(end);
  const Array<BE32> offsets = bitmaps.array<BE32>(0, SubtableCount());
  // Bitmap offsets count from the start of the offset array. Each bitmap has one bit for a glyph,
  // rounded up to bytes: 1,001 glyphs take 126.
  const auto fits = [&](uint32_t at) { return !IsBitmapOffset(at) || bitmaps.holds(at, fBitmapSize); };
  if (!offsets.empty() && std::all_of(offsets.begin(), offsets.end(), fits)) fBitmaps = bitmaps;
}

std::optional<KerxSubtable> KerxTable::SubtableAt(size_t offset) const {
  const TableView data = fSubtables.from(offset);
  const auto* const header = data.record<KerxSubtable::Header>();
  // The lower limit also makes a walk over the subtables advance by at least 12 bytes each time.
  if (!header || header->length < sizeof(*header) || header->length > data.size()) return std::nullopt;
  return KerxSubtable{data, header->length, header->coverage,
                      fHeader->version >= kWithTuples ? uint32_t(header->tupleCount) : 0};
}

TableView KerxTable::GlyphBitmap(size_t subtable) const {
  const uint32_t offset = fBitmaps.u32(subtable * sizeof(BE32));
  return IsBitmapOffset(offset) ? fBitmaps.part(offset, fBitmapSize) : TableView();
}

bool KerxSubtable::HoldsFormatHeader() const {
  switch (GetFormat()) {
    case kOrderedList:
      return Body().record<KerxPairsHeader>();
    case kContextual:
    case kAttachment:
      return Body().record<KerxStateTable::Header>();
    case kClassArray:
      return Body().record<KerxClassArray::Header>();
    case kIndexArray:
      return Body().record<KerxIndexArray::Header>();
  }
  return true;
}

KerningPairs KerxSubtable::OrderedPairs() const {
  return {Body(), sizeof(KerxPairsHeader), Body().header<KerxPairsHeader>().nPairs};
}

// --- Formats 1 and 4

KerxStateTable::KerxStateTable(const KerxSubtable& subtable)
    : fBody(subtable.Body()),
      fActions(fBody.header<Header>().actions),
      fStates(fBody),
      fTransitions(fStates.GetTransitions<Entry>()) {
  fStates.PrepareSearches();
  // Classes are 16-bit numbers, so only the low half of the count is kept: 0x00010004 becomes 4.
  fTransitions.nClasses &= UINT16_MAX;
}

// --- Format 2

KerxClassArray::KerxClassArray(const KerxSubtable& subtable) {
  const Header& header = subtable.Body().header<Header>();
  fLeft = KerxLookupAt(subtable, header.leftClassTableOffset);
  fRight = KerxLookupAt(subtable, header.rightClassTableOffset);
  fValues = subtable.data.from(header.kerningArrayOffset);
}

std::optional<int16_t> KerxClassArray::ValueFor(uint16_t left, uint16_t right) const {
  // A glyph that its lookup does not have adds 0. A left value of 24 and a right one of 6 read the
  // value at byte 30 of the kerning array.
  const size_t offset =
      size_t(fLeft.OffsetForGlyph(left).value_or(0)) + fRight.OffsetForGlyph(right).value_or(0);
  const auto* const value = fValues.record<BEI16>(offset);
  return value ? std::optional<int16_t>(*value) : std::nullopt;
}

// --- Format 6

KerxIndexArray::KerxIndexArray(const KerxSubtable& subtable)
    : fData(subtable.data),
      fHeader(subtable.Body().header<Header>()),
      fRows(KerxLookupAt(subtable, fHeader.rowIndexTableOffset)),
      fColumns(KerxLookupAt(subtable, fHeader.columnIndexTableOffset)) {}

size_t KerxIndexArray::IndexFor(uint16_t left, uint16_t right) const {
  return size_t(fRows.OffsetForGlyph(left).value_or(0)) + fColumns.OffsetForGlyph(right).value_or(0);
}

std::optional<uint32_t> KerxIndexArray::ElementAt(size_t index) const {
  const size_t size = fHeader.flags & kValuesAreLong ? sizeof(BE32) : sizeof(BE16);
  // Index 10 is 40 bytes into the kerning array with long values, and 20 with short ones.
  const TableView element = fData.part(fHeader.kerningArrayOffset + index * size, size);
  if (!element) return std::nullopt;
  // A short value comes back without its sign extended: -10 is returned as 65,526, and the caller
  // has to narrow it to 16 bits.
  return size == sizeof(BE32) ? element.u32(0) : element.u16(0);
}
