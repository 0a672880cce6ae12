// A lookup that is ready to be applied. A face keeps each one that was ever needed.
#pragma once

#include <memory>

#include "core/TInlineVector.h"
#include "shaping/otl/GCommon.h"

namespace OTL {

class Lookup {
 public:
  struct Subtable {
    TableView table;
    Coverage coverage;
  };
  Lookup(const GCommon& layout, const LookupTable& table);

  uint16_t Type() const { return fType; }  // that of the subtables: never an extension that leads somewhere
  const LookupTable& Table() const { return fTable; }
  const TInlineVector<Subtable, 4>& Subtables() const { return fSubtables; }
  size_t RecordCount() const { return fRecordCount; }  // subtables, and what their coverages list

  // The glyphs with which any subtable begins.
  struct CoveredGlyphs {
    ConstGlyphBits bits;
    uint32_t first;
    bool Has(uint16_t glyph) const { return HasGlyph(bits, glyph - first); }
  };
  CoveredGlyphs Covered() const { return {fCovered, fFirstCovered}; }
  bool CoversGlyph(uint16_t glyph) const { return Covered().Has(glyph); }
  // Whether any subtable begins with one of the glyphs. These have bits from glyph 0 on; without any bits
  // the filters have to do.
  bool CoversAny(const GlyphFilters& filters, ConstGlyphBits glyphs) const;

  // The glyphs that the lookup passes over; null when there are none. Made on first use: the caller
  // holds the lock of the face's lookups.
  const AllGlyphBits* Ignored(const GDEF& gdef) const;

 private:
  void InitSubtables(const GCommon& layout);
  void InitCoverageUnion();

  LookupTable fTable;
  uint16_t fType = 0;
  mutable bool fHasIgnored = false;
  size_t fRecordCount = 0;
  uint32_t fFirstCovered = 0;  // a multiple of 64
  GlyphFilters fFilters;
  TInlineVector<uint64_t, 4> fCovered;
  mutable std::unique_ptr<AllGlyphBits> fIgnored;
  TInlineVector<Subtable, 4> fSubtables;
};

}  // namespace OTL
