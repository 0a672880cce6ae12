// The positioning rules of a font.
#pragma once

#include "shaping/otl/GCommon.h"

namespace OTL {

class GPOS final : public GCommon {
 public:
  GPOS(const Font& font, TableView table, const GDEF& gdef, uint32_t scriptTag, uint32_t langSysTag)
      : GCommon(Kind::GPOS, font, table, gdef, scriptTag, langSysTag) {}
  Coverage GetCoverageForSubtable(uint16_t type, TableView subtable) const override;
};

}  // namespace OTL
