/*
 * Accepts a 'prop' table after checking its header and lookup, and works out mirrored glyphs from
 * the property bits.
 */
#include "faces/tables/TVXTPropTable.h"

TVXTPropTable::TVXTPropTable(TPLRef<PLData> data) {
  constexpr int32_t kLatestVersion = 0x00030000;
  const TableView table(data.get());
  const Header* const header = table.record<Header>();
  if (!header || header->version > kLatestVersion) return;
  if (header->format == kWithLookup) fByGlyph = TVXTLookupTable(table.from(sizeof(Header)));
  // This turns away unknown formats too, since fByGlyph is then still a default one and not within
  // range.
  if (header->format != kDefaultOnly && !fByGlyph.IsAccessWithinRange()) return;
  fDefault = header->defaultProperties;
  fData = std::move(data);
}

bool TVXTPropTable::MirrorGlyph(uint16_t& glyph) const {
  const uint16_t properties = GetPropertiesForGlyph(glyph);
  if (!(properties & kHasMirror)) return false;
  const int offset = (properties & kMirrorOffset) >> 8;
  // The four bits are a signed number from -8 to 7: 0xF gives 15 - 16 = -1.
  glyph = uint16_t(glyph + (offset < 8 ? offset : offset - 16));
  return true;
}
