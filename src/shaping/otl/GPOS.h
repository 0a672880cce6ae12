// The 'GPOS' table: single and pair adjustment (kerning), cursive and mark attachment, contextual
// positioning.
#pragma once

#include "faces/tables/GCommon.h"
#include "shaping/otl/Lookup.h"
#include "text/glue/SyncState.h"

class TRunGlue;

namespace OTL {

class GPOS final : public GCommon {
 public:
  GPOS(const Font& font, TableView table, const GDEF& gdef, uint32_t scriptTag, uint32_t langSysTag)
      : GCommon(Kind::GPOS, font, table, gdef, scriptTag, langSysTag) {}
  Coverage GetCoverageForSubtable(uint16_t type, TableView subtable) const override;

  void ApplyLookups(TRunGlue& glyphs, const PlannedLookups& lookups, SyncState& sync) const;

  // Whether mark-to-base attachment has anchors for the two glyphs.
  bool AttachesMark(const PlannedLookups& lookups, uint16_t mark, uint16_t base) const;

  // The value record of the first single adjustment lookup (type 1) that covers the glyph.
  struct SinglePosAdjustments {
    double xPlacement = 0;
    double yPlacement = 0;
    double xAdvance = 0;
    double yAdvance = 0;
  };
  SinglePosAdjustments GetSinglePosAdjustments(const PlannedLookups& lookups, uint16_t glyph,
                                               ItemVariationStore::Coordinates coordinates) const;
};

}  // namespace OTL
