// The positioning rules of a font: kerning, marks on their letters and letters that lean on each other.
#pragma once

#include "fonts/tables/GCommon.h"
#include "shaping/SyncState.h"
#include "shaping/otl/Lookup.h"

class TRunGlue;

namespace OTL {

class GPOS final : public GCommon {
 public:
  GPOS(const Font& font, TableView table, const GDEF& gdef, uint32_t scriptTag, uint32_t langSysTag)
      : GCommon(Kind::GPOS, font, table, gdef, scriptTag, langSysTag) {}
  Coverage GetCoverageForSubtable(uint16_t type, TableView subtable) const override;

  void ApplyLookups(TRunGlue& glyphs, const PlannedLookups& lookups, SyncState& sync) const;

  // How the first lookup for single glyphs that has the glyph moves it and those after it.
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
