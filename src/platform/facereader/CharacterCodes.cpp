/*
 * Looks up glyphs in the subtable formats of 'cmap', with one class for each way of storing them.
 * Read picks the class by the format number, and Make discards the object when its arrays turn out
 * empty, so the methods may count on having entries. The classes keep views of the font's bytes
 * and convert numbers as they are read. Glyphs come back as the table gives them; the caller
 * compares them with the font's glyph count.
 */
#include "platform/facereader/CharacterCodes.h"

#include <algorithm>
#include <cstddef>

namespace {

// The first record that ends at the code or after it, in records that ascend.
template <class Record, class EndOf>
size_t FindEnd(const Array<Record>& records, char32_t code, const EndOf& endOf) {
  // A binary search. With ends of 10, 20 and 30, code 15 gives index 1 and code 31 gives 3, the
  // size, which callers must check before they use the index.
  return size_t(std::partition_point(records.begin(), records.end(),
                                     [&](const Record& record) { return endOf(record) < code; }) -
                records.begin());
}

// Format 0: one byte for each code of one byte.
class ByteCodes final : public CharacterCodes {
 public:
  explicit ByteCodes(TableView table) : fGlyphs(table.part(sizeof(ShortCodesHeader), 256)) {}
  bool valid() const { return !fGlyphs.empty(); }
  unsigned glyph(char32_t code) const override { return fGlyphs.u8(code); }
  void forEachRange(const VisitRange& visit) const override { visit(0, 0xFF); }

 private:
  TableView fGlyphs;
};

// Format 2: codes of one and of two bytes mixed, for the old encodings of East Asia.
class MixedCodes final : public CharacterCodes {
 public:
  explicit MixedCodes(TableView table)
      : fTable(table), fKeys(table.array<BE16>(sizeof(ShortCodesHeader), 256)) {}
  bool valid() const { return !fKeys.empty(); }

  unsigned glyph(char32_t code) const override {
    if (code > 0xFFFF) return 0;
    const unsigned key = fKeys[code > 0xFF ? code >> 8 : code];  // eight times the subheader's index
    // A byte that begins pairs has no glyph alone, and a pair needs a first byte with a subheader
    // of its own. Code 0x41 with key 8 and code 0x8140 with key 0 both give 0.
    if ((key != 0) != (code > 0xFF)) return 0;                   // subheader 0 is for single bytes
    // Subheaders follow the 6 bytes of the header and the 512 of the keys, so key 8 leads to
    // offset 526.
    const size_t at = sizeof(ShortCodesHeader) + fKeys.size() * sizeof(BE16) + key;
    const auto* header = fTable.record<Subheader>(at);
    // Unsigned, so a byte below firstCode wraps to a huge number and the one comparison with
    // entryCount refuses both sides.
    const unsigned index = (code & 0xFF) - unsigned(header ? header->firstCode : BE16{});
    if (!header || index >= header->entryCount) return 0;
    // The offset counts from the rangeOffset field itself, not from the start of the subheader or
    // the table.
    const unsigned glyph =
        fTable.u16(at + offsetof(Subheader, rangeOffset) + header->rangeOffset + 2 * index);
    // The delta is added modulo 65,536 and so can lower a glyph: 5 with 0xFFFE gives 3. A stored 0
    // means no glyph and must stay 0.
    return glyph ? (glyph + header->delta) & 0xFFFF : 0;
  }
  void forEachRange(const VisitRange& visit) const override { visit(0, 0xFFFF); }

 private:
  struct Subheader {
    BE16 firstCode;
    BE16 entryCount;
    BE16 delta;
    BE16 rangeOffset;  // from this field on
  };
  static_assert(sizeof(Subheader) == 8);

  TableView fTable;
  Array<BE16> fKeys;
};

// Format 4: segments of the first 65,536 codes.
class SegmentCodes final : public CharacterCodes {
 public:
  explicit SegmentCodes(TableView table) : fTable(table) {
    // The table stores twice the number of segments. A stored 8 means 4 segments and arrays of 8
    // bytes: ends at 14, starts at 24 behind the reserved field, deltas at 32 and range offsets at
    // 40.
    const size_t count = table.header<SegmentCodesHeader>().doubledSegmentCount / 2u,
                 size = count * sizeof(BE16);
    fEnds = table.array<BE16>(sizeof(SegmentCodesHeader), count);
    const size_t startsAt = sizeof(SegmentCodesHeader) + size + sizeof(BE16);  // behind a reserved field
    fStarts = table.array<BE16>(startsAt, count);
    fDeltas = table.array<BE16>(startsAt + size, count);
    fRangeOffsetsAt = startsAt + 2 * size;
    fRangeOffsets = table.array<BE16>(fRangeOffsetsAt, count);
  }
  // The last of the four arrays: where it fits in the table, the three before it do too.
  bool valid() const { return !fRangeOffsets.empty(); }

  unsigned glyph(char32_t code) const override {
    const size_t i = FindEnd(fEnds, code, [](const BE16& end) { return char32_t(end); });
    // The segment found ends at the code or after it but may begin later, and then the code lies
    // in a gap.
    if (i == fEnds.size() || code < fStarts[i]) return 0;
    const unsigned rangeOffset = fRangeOffsets[i];
    // Without an offset the delta alone gives the glyph: code 0x41 with 0xFFC4 gives 5.
    if (rangeOffset == 0) return (code + fDeltas[i]) & 0xFFFF;
    if (rangeOffset == 0xFFFF) return 0;  // some fonts end their last segment so
    // The offset counts from its own place in the array. With the arrays at the offsets above,
    // segment 1, range offset 6 and a code 2 past the start, the glyph is read at 40 + 2 + 6 + 4 =
    // 52.
    const unsigned glyph = fTable.u16(fRangeOffsetsAt + 2 * i + rangeOffset + 2 * (code - fStarts[i]));
    return glyph ? (glyph + fDeltas[i]) & 0xFFFF : 0;
  }
  void forEachRange(const VisitRange& visit) const override {
    for (size_t i = 0; i < fEnds.size(); ++i) visit(fStarts[i], fEnds[i]);
  }

 private:
  TableView fTable;
  Array<BE16> fEnds, fStarts, fDeltas, fRangeOffsets;
  size_t fRangeOffsetsAt;
};

// Formats 6 and 10: one stretch of codes.
class StretchCodes final : public CharacterCodes {
 public:
  struct Header6 : ShortCodesHeader {
    BE16 firstCode, glyphCount;
  };
  struct Header10 : LongCodesHeader {
    BE32 firstCode, glyphCount;
  };
  static_assert(sizeof(Header6) == 10 && sizeof(Header10) == 20);

  template <class Header>
  StretchCodes(TableView table, const Header& header)
      : fFirst(header.firstCode), fGlyphs(table.arrayThatFits<BE16>(sizeof(header), header.glyphCount)) {}
  bool valid() const { return !fGlyphs.empty(); }
  unsigned glyph(char32_t code) const override {
    // Without the comparison, codes before the stretch would wrap to huge indices.
    return code < fFirst ? 0 : unsigned(fGlyphs[code - fFirst]);
  }
  void forEachRange(const VisitRange& visit) const override {
    // The size is at least 1, as Make drops empty stretches. From 0x20 on, 95 glyphs end at 0x7E.
    visit(fFirst, fFirst + char32_t(fGlyphs.size() - 1));
  }

 private:
  char32_t fFirst;
  Array<BE16> fGlyphs;
};

// Formats 12 and 13: groups of any codes, whose glyphs ascend or are all the same.
class GroupCodes final : public CharacterCodes {
 public:
  GroupCodes(TableView table, bool oneGlyph)
      : fGroups(table.arrayThatFits<Group>(sizeof(Header), table.header<Header>().groupCount)),
        fOneGlyph(oneGlyph) {}
  bool valid() const { return !fGroups.empty(); }

  unsigned glyph(char32_t code) const override {
    const size_t i = FindEnd(fGroups, code, [](const Group& group) { return char32_t(group.last); });
    if (i == fGroups.size() || code < fGroups[i].first) return 0;
    // For a group from 0x41 with glyph 36, code 0x43 gives 38 in format 12 and 36 in format 13.
    return fOneGlyph ? unsigned(fGroups[i].glyph) : fGroups[i].glyph + (code - fGroups[i].first);
  }
  void forEachRange(const VisitRange& visit) const override {
    // Glyph numbers have 16 bits, so an ascending group has no use for more codes than this,
    // however far a damaged one claims to reach. Where one glyph serves the whole group there is
    // no such bound.
    constexpr char32_t kMostGlyphs = 0x10000;
    for (const Group& group : fGroups) {
      const char32_t first = group.first, last = group.last;
      // A group that ends before it begins is passed over, since the difference would wrap.
      if (last >= first)
        visit(first, fOneGlyph ? last : first + std::min<char32_t>(last - first, kMostGlyphs));
    }
  }

 private:
  struct Header : LongCodesHeader {
    BE32 groupCount;
  };
  struct Group {
    BE32 first;
    BE32 last;
    BE32 glyph;
  };
  static_assert(sizeof(Header) == 16 && sizeof(Group) == 12);

  Array<Group> fGroups;
  bool fOneGlyph;
};

template <class Codes, class... Arguments>
std::unique_ptr<const CharacterCodes> Make(const Arguments&... arguments) {
  auto codes = std::make_unique<const Codes>(arguments...);
  return codes->valid() ? std::move(codes) : nullptr;
}

}  // namespace

std::unique_ptr<const CharacterCodes> CharacterCodes::Read(TableView table) {
  // A table too short for a format number, such as the empty view of a subtable that was not
  // found, must not pass for format 0.
  switch (table.size() < 2 ? 0xFFFF : table.u16(0)) {
    case 0:
      return Make<ByteCodes>(table);
    case 2:
      return Make<MixedCodes>(table);
    case 4:
      return Make<SegmentCodes>(table);
    case 6:
      return Make<StretchCodes>(table, table.header<StretchCodes::Header6>());
    case 10:
      return Make<StretchCodes>(table, table.header<StretchCodes::Header10>());
    case 12:
      return Make<GroupCodes>(table, false);
    case 13:
      return Make<GroupCodes>(table, true);
    default:
      return nullptr;
  }
}
