#include "shaping/features/FeatureCoverage.h"

#include <quillet/QLFont.h>

#include "fonts/features/RequestedOTFeatures.h"
#include "fonts/features/TFontFeatures.h"
#include "shaping/FontLanguageSystems.h"

namespace {

// False when a table can't tell which glyphs its lookups begin with.
bool AddCoveredGlyphs(const TFont& font, const QLFeatureSetting* setting,
                      const OTL::GSUB::VisitGlyphs& visit) {
  const TFontFeatureSettingList settings(PLArray::Make({setting}));
  SeenLookups seen;
  bool isReadable = true;
  IterateLanguageSystems(font, [&](uint32_t, uint32_t, const OTL::GSUB& gsub) {
    OTL::FeatureBuffer features;
    ConvertSettingsToOTFeatures(gsub.GetFeatures(), settings, font.IsVertical(), features, nullptr, nullptr,
                                FeatureDefaults::Leave);
    isReadable = gsub.AddCoveredGlyphs(seen.TakeNewOf(gsub.GetLookups(features)), visit);
    return isReadable;
  });
  return isReadable;
}

bool HasFeature(const TBaseFont& face, const QLFeatureSetting* setting) {
  const auto known = TFontFeatures(face.CopyFeatures(false)).SettingsByNormalizing(face, setting, nullptr);
  return known && known->count();
}

// With a tag and no value the feature is turned on.
TPLRef<QLFeatureSetting> MakeSetting(const PLDictionary* setting) {
  const PLString* const tag = OpenTypeTagOf(setting);
  if (!tag || OpenTypeValueOf(setting)) return QLFeatureSetting::Make(setting);
  auto withValue = PLMake<PLMutableDictionary>(setting);
  withValue->set(kQLFontOpenTypeFeatureValue, PLNumber::Make(1));
  return QLFeatureSetting::Make(withValue);
}

}  // namespace

// Not built yet: the glyphs that 'morx' tables change for the setting.
TPLRef<PLBitVector> CoverageForFeatureSetting(const TFont& font, const QLFeatureSetting* setting) {
  const PLIndex count = font.GetGlyphCount();
  auto covered = PLMake<PLBitVector>(count);
  const TBaseFont* const face = font.GetBaseFont();
  if (!face || !HasFeature(*face, setting)) return covered;
  const auto add = [&](uint16_t first, uint16_t last) {
    if (last < count) covered->set(first, last);
  };
  return AddCoveredGlyphs(font, setting, add) ? covered : PLMake<PLBitVector>(count);
}

PLBitVectorRef QLFontCopyGlyphCoverageForFeature(QLFontRef font, PLDictionaryRef setting) {
  if (!font || !setting) return PLMake<PLBitVector>(0).detach();
  const auto known = MakeSetting(setting);
  return (known ? CoverageForFeatureSetting(font->object, known)
                : PLMake<PLBitVector>(font->object.GetGlyphCount()))
      .detach();
}
