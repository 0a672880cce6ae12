// A font's baselines and those that its glyphs stand on, from its 'bsln' table, formats 0 to 3.
#pragma once

#include "faces/tables/TVXTLookupTable.h"

class BslnTable {
 public:
  static constexpr uint16_t kBaselineCount = 32;

  explicit BslnTable(TableView table);

  bool IsValid() const { return !fValues.empty(); }
  bool HasKnownVersion() const { return fHeader->version >= 0x00010000; }  // of a valid table, as all below
  uint16_t DefaultBaseline() const { return fHeader->defaultBaseline; }

  // The baselines are distances in font units, or else control points of a standard glyph.
  std::optional<uint16_t> StandardGlyph() const { return fStandardGlyph; }
  uint16_t ValueOf(size_t baseline) const { return fValues[baseline]; }

  bool HasMap() const { return fHeader->format & kHasMap; }
  std::optional<uint16_t> BaselineOf(uint16_t glyph) const { return fMap.NumberForGlyph(glyph); }

 private:
  struct Header {
    BEI32 version;
    BE16 format;
    BE16 defaultBaseline;
  };
  enum FormatBits : uint16_t { kHasMap = 1, kHasControlPoints = 2 };

  const Header* fHeader;
  std::optional<uint16_t> fStandardGlyph;
  Array<BE16> fValues;
  TVXTLookupTable fMap;
};
