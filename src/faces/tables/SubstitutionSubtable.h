// GSUB lookup types 1 to 4: a substitute, a sequence, alternates or ligatures for each covered glyph.
#pragma once

#include <optional>

#include "faces/tables/LayoutTables.h"

namespace OTL {

class SubstitutionSubtable {
 public:
  explicit SubstitutionSubtable(TableView table) : fTable(table), fHeader(table.record<Header>()) {}

  uint16_t Format() const { return fHeader ? uint16_t(fHeader->format) : 0; }  // 0 when it is cut short
  TableView Coverage() const { return fHeader ? fTable.from(fHeader->coverageOffset) : TableView(); }

  // Of a single substitution. None when it is damaged.
  std::optional<uint16_t> SubstituteFor(uint16_t glyph, size_t coverageIndex) const {
    if (Format() == 1) return uint16_t(glyph + fHeader->countOrDelta);
    if (Format() == 2 && coverageIndex < Values().size()) return Values()[coverageIndex];
    return std::nullopt;
  }
  // The other types, and single substitutions in format 2, have a value for each coverage index: a
  // substitute, or the offset of a list.
  Array<BE16> Values() const { return fTable.array<BE16>(sizeof(Header), Count()); }
  bool HoldsValues() const { return fHeader && Values().size() == Count(); }
  // A Sequence, an AlternateSet or a LigatureSet; absent when there is none or it does not fit.
  RecordList<BE16> ListAt(size_t coverageIndex) const {
    const uint16_t offset = Values()[coverageIndex];
    return offset ? RecordList<BE16>(fTable.from(offset)) : RecordList<BE16>();
  }

 private:
  struct Header : SubtableHeader {
    BE16 countOrDelta;  // a delta only for single substitutions in format 1
  };
  static_assert(sizeof(Header) == 6);

  uint16_t Count() const { return fHeader ? uint16_t(fHeader->countOrDelta) : 0; }

  TableView fTable;
  const Header* fHeader;
};

// A ligature, with the components behind the first one.
struct LigatureHeader {
  BE16 ligatureGlyph;
  BE16 componentCount;  // with the first one, which is not listed
};
static_assert(sizeof(LigatureHeader) == 4);

// Calls takes(ligature, components behind the first one) for the ligatures that begin with a glyph, until it
// answers true. A damaged ligature hides those behind it.
template <class Takes>
bool FindLigature(const RecordList<BE16>& ligatures, const Takes& takes) {
  for (const BE16& offset : ligatures.records) {
    const TableView table = ligatures.table.from(offset);
    const auto* const header = table.record<LigatureHeader>();
    if (!header) return false;
    if (header->componentCount == 0) continue;
    const size_t count = header->componentCount - 1u;
    const auto components = table.array<BE16>(sizeof(*header), count);
    if (components.size() != count) return false;
    if (takes(header->ligatureGlyph, components)) return true;
  }
  return false;
}

}  // namespace OTL
