#include "shaping/features/FeatureCoverage.h"

#include <quillet/QLFont.h>

#include "faces/features/RequestedOTFeatures.h"
#include "faces/features/TFontFeatures.h"
#include "shaping/FontLanguageSystems.h"
#include "vxt/TVXTMorphTable.h"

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

// The morph table knows a setting by the types and selectors that it stands for in this font.
bool AddGlyphsOfMorphTable(const TFont& font, const PLArray& settings, const OTL::GSUB::VisitGlyphs& visit) {
  for (PLTypeRef setting : settings)
    if (!TVXTMorphTable::AddCoveredGlyphs(font, PLCast<PLDictionary>(setting), visit)) return false;
  return true;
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

TPLRef<PLBitVector> CoverageForFeatureSetting(const TFont& font, const QLFeatureSetting* setting) {
  const PLIndex count = font.GetGlyphCount();
  auto covered = PLMake<PLBitVector>(count);
  const TBaseFont* const face = font.GetBaseFont();
  if (!face) return covered;
  const auto known = TFontFeatures(face->CopyFeatures(false)).SettingsByNormalizing(*face, setting, nullptr);
  if (!known || !known->count()) return covered;
  const auto add = [&](uint16_t first, uint16_t last) {
    if (last < count) covered->set(first, last);
  };
  const bool isListed = face->GetCommonTable(Tag("amor")) ? AddGlyphsOfMorphTable(font, *known, add)
                                                          : AddCoveredGlyphs(font, setting, add);
  return isListed ? covered : PLMake<PLBitVector>(count);
}

PLBitVectorRef QLFontCopyGlyphCoverageForFeature(QLFontRef font, PLDictionaryRef setting) {
  if (!font || !setting) return PLMake<PLBitVector>(0).detach();
  const auto known = MakeSetting(setting);
  return (known ? CoverageForFeatureSetting(font->object, known)
                : PLMake<PLBitVector>(font->object.GetGlyphCount()))
      .detach();
}
