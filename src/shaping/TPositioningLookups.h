// Resolves the features of a text to 'GPOS' lookups. Each font caches them for its own feature settings.
#pragma once

#include "core/TPublishedMap.h"
#include "faces/features/RequestedOTFeatures.h"
#include "fonts/TFont.h"
#include "shaping/otl/GPOS.h"

class TPositioningLookups {
 public:
  static TPositioningLookups& Of(const TFont& font);

  struct Text {
    int32_t script;
    uint32_t langSys;
    bool isVertical;
    KerningStatus kerning;

    friend bool operator==(const Text&, const Text&) = default;
  };
  struct Found {
    OTL::PlannedLookups lookups;
    KerningStatus kerning;  // Done when some of them kern
  };
  // The table is that of the text's script and language. Its further features are on without being asked for.
  const Found& Get(const TFontFeatureSettingList& settings, const OTL::GPOS& gpos, const Text& text,
                   const OTL::FeatureBuffer& furtherFeatures);

 private:
  TPublishedMap<Text, Found> fLookups;
};
