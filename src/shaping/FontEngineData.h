// What the shaping and positioning engines cache with a font. Any thread may read and add to it.
#pragma once

#include "faces/tables/PairPositioning.h"
#include "fonts/TFont.h"
#include "shaping/TFeatureLookups.h"
#include "shaping/TLayoutTables.h"
#include "shaping/TPositioningLookups.h"
#include "vxt/ChainFlagsCache.h"

struct TFont::EngineData final : EngineDataBase {
  explicit EngineData(const TFont& font) : layoutTables(font) {}

  TLayoutTables layoutTables;
  TFeatureLookups featureLookups;
  TPositioningLookups positioningLookups;
  ChainFlagsCache chainFlags[2];  // for text without combining marks, and with them

  OTL::PairAdjustments& GetPairAdjustments() const {
    return *fPairAdjustments.get([] { return std::make_unique<OTL::PairAdjustments>(); });
  }

 private:
  TPublished<std::unique_ptr<OTL::PairAdjustments>> fPairAdjustments;
};
