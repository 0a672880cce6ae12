/*
 * Builds the feature list of a text from its engine's features and the font's settings, and keeps
 * the lookups that the table gives for it.
 */
#include "shaping/TFeatureLookups.h"

#include "faces/features/RequestedOTFeatures.h"
#include "shaping/FontEngineData.h"

namespace {

OTL::FeatureBuffer FeaturesFor(const TFontFeatureSettingList& settings, const OTL::GSUB& gsub,
                               const TFeatureLookups::Text& text) {
  const OTL::FeatureList offered = gsub.GetFeatures();
  // A copy, as tags that the table lacks are taken out of the array. What is left ends at the
  // first 0.
  auto on = text.engine.on;
  OTL::FeatureBuffer features;
  if (offered.StripMissingFeaturesFrom(on.data())) features = {on.begin(), std::ranges::find(on, 0u)};
  if (text.engine.off) features.push_back({text.engine.off, 0});
  const auto isRequired = [](uint32_t) { return true; };
  ConvertSettingsToOTFeatures(offered, settings, text.isVertical, features,
                              text.engine.areRequired ? +isRequired : nullptr, nullptr,
                              FeatureDefaults::Apply);
  return features;
}

}  // namespace

TFeatureLookups& TFeatureLookups::Of(const TFont& font) { return font.GetEngineData().featureLookups; }

// Neither the settings nor the table are part of the key, so they must be those of the font that
// owns this cache.
const OTL::PlannedLookups& TFeatureLookups::Get(const TFontFeatureSettingList& settings,
                                                const OTL::GSUB& gsub, const Text& text) {
  return fLookups.get(text, [&] { return gsub.GetLookups(FeaturesFor(settings, gsub, text), true); });
}
