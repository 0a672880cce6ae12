#include "shaping/features/FeatureCoverage.h"

#include "fonts/features/RequestedOTFeatures.h"
#include "fonts/features/TFontFeatures.h"
#include "shaping/FontLanguageSystems.h"

namespace {

// False when a table can't tell which glyphs its lookups begin with.
bool AddCoveredGlyphs(const TFont& font, const QLFeatureSetting* setting,
                      const OTL::GSUB::VisitGlyphs& visit) {
  const TFontFeatureSettingList settings(PLArray::Make({setting}));
  bool isReadable = true;
  IterateLanguageSystems(font, [&](uint32_t, uint32_t, const OTL::GSUB& gsub) {
    OTL::FeatureBuffer features;
    ConvertSettingsToOTFeatures(gsub.GetFeatures(), settings, font.IsVertical(), features, nullptr, nullptr,
                                FeatureDefaults::Leave);
    isReadable = gsub.AddCoveredGlyphs(gsub.GetLookups(features), visit);
    return isReadable;
  });
  return isReadable;
}

}  // namespace

// Not built yet: the glyphs that 'morx' tables change for the setting.
std::vector<bool> CoverageForFeatureSetting(const TFont& font, const QLFeatureSetting* setting) {
  std::vector<bool> covered(size_t(font.GetGlyphCount()));
  const TBaseFont* const face = font.GetBaseFont();
  if (!face) return covered;
  // A setting that means nothing to the font has no glyphs.
  const auto normalized =
      TFontFeatures(face->CopyFeatures(false)).SettingsByNormalizing(*face, setting, nullptr);
  if (!normalized || !normalized->count()) return covered;
  const auto add = [&](uint16_t first, uint16_t last) {
    if (first > last || last >= covered.size()) return;
    std::fill(covered.begin() + first, covered.begin() + last + 1, true);
  };
  if (!AddCoveredGlyphs(font, setting, add)) covered.assign(covered.size(), false);
  return covered;
}
