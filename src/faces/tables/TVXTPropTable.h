// The 'prop' table, formats 0 and 1: glyph properties for mirroring, hanging punctuation and floating marks.
#pragma once

#include "faces/tables/TVXTLookupTable.h"

// Without a table, or with a damaged one, no glyph has properties.
class TVXTPropTable {
 public:
  enum Properties : uint16_t {
    kMirrorOffset = 0x0F00,  // signed
    kHasMirror = 0x1000,
    kHangsRight = 0x2000,
    kHangsLeft = 0x4000,
    kFloats = 0x8000,  // is not kerned along the line
  };

  TVXTPropTable() = default;
  explicit TVXTPropTable(TPLRef<PLData> table);

  bool IsPresent() const { return fData; }
  uint16_t GetPropertiesForGlyph(uint16_t glyph) const {
    return fData ? fByGlyph.NumberForGlyph(glyph).value_or(fDefault) : 0;
  }
  bool MirrorGlyph(uint16_t& glyph) const;  // substitutes the mirrored glyph, when there is one

 private:
  enum Format : uint16_t { kDefaultOnly = 0, kWithLookup = 1 };
  struct Header {
    BEI32 version;
    BE16 format;
    BE16 defaultProperties;
  };
  static_assert(sizeof(Header) == 8);

  TPLRef<PLData> fData;
  TVXTLookupTable fByGlyph;
  uint16_t fDefault = 0;
};
