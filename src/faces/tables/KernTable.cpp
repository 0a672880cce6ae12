/*
 * Reads 'kern' tables with either header and gives the kerning of glyph pairs or the parts of a
 * state machine. SubtableAt turns both kinds of subtable header into one KernSubtable, with its
 * coverage bits laid out as in version 1.0. A caller steps from one subtable to the next by
 * summing their lengths, and must see HoldsFormatHeader succeed before it builds the reader for a
 * format, because the readers do not check that themselves. The readers of formats 1 and 2 keep a
 * reference to their header in the table data, which must outlive them.
 */
#include "faces/tables/KernTable.h"

#include "faces/tables/TVXTStateTable.h"

namespace {

struct KernHeader0 {
  BE16 version;
  BE16 nTables;
};
struct KernHeader1 {
  BE32 version;
  BEI32 nTables;
};
struct KernSubtableHeader0 {
  enum Coverage : uint8_t { kHorizontal = 1, kMinimum = 2, kCrossStream = 4, kOverride = 8 };
  BE16 version;
  BE16 length;
  uint8_t format;
  uint8_t coverage;
};
struct KernSubtableHeader1 {
  BEI32 length;
  BE16 coverage;
  BEI16 tupleIndex;
};
struct KernPairsHeader {
  BE16 nPairs;
  BE16 searchHints[3];
};
struct KernClassesHeader {
  BE16 firstGlyph;
  BE16 nGlyphs;
};

KernSubtable ReadKernSubtable0(TableView data) {
  using Header = KernSubtableHeader0;
  const Header& header = data.header<Header>();
  KernSubtable subtable{data, sizeof(Header), header.length, header.format};
  // Version 0 has a bit for horizontal text where the common layout has one for vertical text, so
  // the test is turned round.
  if (!(header.coverage & Header::kHorizontal)) subtable.coverage |= KernSubtable::kVertical;
  if (header.coverage & Header::kCrossStream) subtable.coverage |= KernSubtable::kCrossStream;
  if (header.coverage & Header::kOverride) subtable.coverage |= KernSubtable::kOverride;
  subtable.hasMinimumValues = header.coverage & Header::kMinimum;

  // With more than 10,920 pairs the stored length has lost its high bits.
  const auto* const pairs = subtable.Body().record<KernPairsHeader>();
  if (pairs && header.format == KernSubtable::kOrderedList) {
    const size_t length = sizeof(Header) + sizeof(*pairs) + pairs->nPairs * sizeof(KerningPairs::Pair);
    // 11,000 pairs need 6 + 8 + 66,000 = 66,014 bytes, which are stored as 478. The computed
    // length replaces the stored one only if its low 16 bits agree, so a length that is wrong in
    // another way stays as it is.
    if (uint16_t(length) == header.length) subtable.length = length;
  }
  return subtable;
}

KernSubtable ReadKernSubtable1(TableView data) {
  using Header = KernSubtableHeader1;
  // SubtableAt has made sure of six bytes only, and this header has eight, so each field is read
  // by its offset. A negative length becomes 0.
  return {data, sizeof(Header), size_t(std::max(data.i32(offsetof(Header, length)), 0)),
          data.u16(offsetof(Header, coverage)), data.i16(offsetof(Header, tupleIndex))};
}

}  // namespace

KernTable::KernTable(TableView table) {
  const auto* const header = table.record<KernHeader1>();
  if (!header) return;
  const auto& header0 = table.header<KernHeader0>();
  // The first 16 bits tell the headers apart: they are 0 in version 0 and 1 in version 1.0, whose
  // version field has 32 bits.
  fIsVersion0 = header0.version == 0;
  if (!fIsVersion0 && header->version != 0x00010000) return;
  fTable = table;
  fSubtableCount = fIsVersion0 ? size_t(header0.nTables) : size_t(std::max<int32_t>(header->nTables, 0));
}

std::optional<KernSubtable> KernTable::SubtableAt(size_t offset) const {
  // The offset counts from the end of the table header, so the first subtable is at 0.
  const TableView data = fTable.from((fIsVersion0 ? sizeof(KernHeader0) : sizeof(KernHeader1)) + offset);
  if (data.size() < sizeof(KernSubtableHeader0)) return std::nullopt;
  KernSubtable subtable = fIsVersion0 ? ReadKernSubtable0(data) : ReadKernSubtable1(data);
  // A length shorter than the header would place the next subtable inside this one.
  if (subtable.length < subtable.headerSize) subtable.length = 0;
  return subtable;
}

bool KernSubtable::HoldsFormatHeader() const {
  const TableView body = Body();
  switch (GetFormat()) {
    case kOrderedList:
      return body.record<KernPairsHeader>();
    case kStateTable: {
      const auto* const header = body.record<KernStateTable::Header>();
      // The constructor of KernStateTable reads the class table's header too, so that one must
      // also be there.
      return header && body.record<KernClassesHeader>(header->classTableOffset);
    }
    case kClassTable:
      return body.record<KernClassTable::Header>();
    case kCompactClasses:
      return body.record<KernCompactClasses::Header>();
  }
  return true;
}

KerningPairs KernSubtable::OrderedPairs() const {
  return {Body(), sizeof(KernPairsHeader), Body().header<KernPairsHeader>().nPairs};
}

// --- Format 1

KernStateTable::KernStateTable(const KernSubtable& subtable)
    : fBody(subtable.Body()), fHeader(fBody.header<Header>()) {
  const TableView classes = fBody.from(fHeader.classTableOffset);
  const auto& range = classes.header<KernClassesHeader>();
  fFirstGlyph = range.firstGlyph;
  // Takes only the classes that the table has room for; glyphs behind them count as out of bounds.
  fClasses = classes.arrayThatFits<uint8_t>(sizeof(range), range.nGlyphs);
}

uint16_t KernStateTable::FetchClass(uint16_t glyph) const {
  if (glyph == kNoGlyph) return TVXTStateTable::kDeletedGlyph;
  // For a glyph before the first one the subtraction wraps round to a huge number, so one
  // comparison covers both ends.
  const size_t index = size_t(glyph) - fFirstGlyph;
  return index < fClasses.size() ? fClasses[index] : uint16_t(TVXTStateTable::kOutOfBounds);
}

const KernStateTable::Entry* KernStateTable::EntryFor(uint16_t state, uint16_t glyphClass) const {
  // The state is already a byte offset, so the class is simply added: state 20 and class 4 read
  // byte 24 of the body. If that byte is 3, the entry is 12 bytes into the entry table.
  const auto* const index = fBody.record<uint8_t>(size_t(state) + glyphClass);
  return index ? fBody.record<Entry>(fHeader.entryTableOffset + *index * sizeof(Entry)) : nullptr;
}

Array<BEI16> KernStateTable::ValuesFrom(const Entry& entry) const {
  // The offset counts from the start of the body and shares its field with the flags: 0x8014 is a
  // push with values at byte 20. An offset of 0 means that the entry has no values.
  const size_t offset = entry.flags & kValueOffset;
  return offset ? fBody.arrayThatFits<BEI16>(offset, SIZE_MAX) : Array<BEI16>();
}

// --- Format 2

KernClassTable::Classes::Classes(const KernSubtable& subtable, size_t offset) {
  const auto* const range = subtable.data.record<KernClassesHeader>(offset);
  // Offsets in this format count from the subtable's header, so one that points into that header
  // cannot be right. The values then stay empty, which ValueFor takes for damage.
  if (!range || offset < subtable.headerSize) return;
  firstGlyph = range->firstGlyph;
  values = subtable.data.arrayThatFits<BE16>(offset + sizeof(*range), range->nGlyphs);
}

size_t KernClassTable::Classes::Of(uint16_t glyph, size_t otherwise) const {
  const size_t index = size_t(glyph) - firstGlyph;
  return index < values.size() ? size_t(values[index]) : otherwise;
}

KernClassTable::KernClassTable(const KernSubtable& subtable)
    : fData(subtable.data),
      fHeader(subtable.Body().header<Header>()),
      fLeft(subtable, fHeader.leftClassTableOffset),
      fRight(subtable, fHeader.rightClassTableOffset) {}

std::optional<int16_t> KernClassTable::ValueFor(uint16_t left, uint16_t right) const {
  if (fLeft.values.empty() || fRight.values.empty()) return std::nullopt;
  // A left glyph outside the class table gets the first row, and a right one outside its table the
  // first column.
  const size_t row = fLeft.Of(left, fHeader.kerningArrayOffset);
  if (row < fHeader.kerningArrayOffset) return 0;  // fonts give 0 to glyphs that have no row
  // Both numbers are byte offsets. A row at 112 and a right class of 4 read the value at byte 116
  // of the subtable.
  const auto* const value = fData.record<BEI16>(row + fRight.Of(right, 0));
  return value ? std::optional<int16_t>(*value) : std::nullopt;
}

// --- Format 3

KernCompactClasses::KernCompactClasses(const KernSubtable& subtable) {
  const TableView body = subtable.Body();
  const Header& header = body.header<Header>();
  // The values come first, then the left classes, the right classes and the indices. With 10
  // values and 50 glyphs these begin at bytes 6, 26, 76 and 126 of the body.
  const size_t classes = sizeof(Header) + header.kernValueCount * sizeof(BEI16), count = header.glyphCount;
  fRightClassCount = header.rightClassCount;
  fValues = body.arrayThatFits<BEI16>(sizeof(Header), SIZE_MAX);
  fLeft = body.array<uint8_t>(classes, count);
  fRight = body.array<uint8_t>(classes + count, count);
  fIndices = body.arrayThatFits<uint8_t>(classes + 2 * count, SIZE_MAX);
}

std::optional<int16_t> KernCompactClasses::ValueFor(uint16_t left, uint16_t right) const {
  // A glyph beyond the glyph count takes the classes of glyph 0.
  const auto known = [&](size_t glyph) { return glyph < fRight.size() ? glyph : 0; };
  // The indices form rows of right classes: with 5 of them, left class 2 and right class 1 lead to
  // index 11.
  const size_t pair = fLeft[known(left)] * fRightClassCount + fRight[known(right)];
  if (fRight.empty() || pair >= fIndices.size() || fIndices[pair] >= fValues.size()) return std::nullopt;
  return fValues[fIndices[pair]];
}
