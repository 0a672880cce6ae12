/*
 * Turns a text's script, direction and feature settings into lookups of the font's 'GPOS' table,
 * computed once for each distinct Text. The settings and further features are not part of that
 * key, so callers must pass the same ones whenever the Text is equal.
 */
#include "shaping/TPositioningLookups.h"

#include "shaping/FontEngineData.h"

TPositioningLookups& TPositioningLookups::Of(const TFont& font) {
  return font.GetEngineData().positioningLookups;
}

const TPositioningLookups::Found& TPositioningLookups::Get(const TFontFeatureSettingList& settings,
                                                           const OTL::GPOS& gpos, const Text& text,
                                                           const OTL::FeatureBuffer& furtherFeatures) {
  return fLookups.get(text, [&] {
    const OTL::FeatureList offered = gpos.GetFeatures();
    OTL::FeatureBuffer features;
    // Further features that the table does not offer for this script and language are dropped
    // here.
    for (const OTL::RequestedFeature& feature : furtherFeatures)
      if (offered.Has(feature.tag)) features.push_back(feature);
    Found found{{}, text.kerning};
    ConvertSettingsToOTFeatures(offered, settings, text.isVertical, features, nullptr, &found.kerning,
                                FeatureDefaults::Apply);
    found.lookups = gpos.GetLookups(features, true);
    return found;
  });
}
