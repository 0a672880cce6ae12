// The shaping type of a face (OpenType or morph table), and the features that it offers.
#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "faces/features/FeatureTable.h"
#include "faces/features/FontOTFeatures.h"
#include "faces/features/TFontFeatures.h"
#include "faces/tables/GCommon.h"
#include "platform/faceledger/FontProperties.h"

namespace {

constexpr int kShapingTypeShift = 16;

void KeepShapingType(const FontFlags& flags, ShapingType type) {
  flags.Set(uint32_t(type) << kShapingTypeShift, kFontShapingTypeMask);
}

// Names of what stands in the attribute cache.
constinit const PLString kFeaturesInternal{u"KXQLFontFeaturesInternalAttribute"};
constinit const PLString kOTFeatures{u"QLFontOTFeatures"};
constinit const PLString kHasOTFeatures{u"QLFontHasOTFeatures"};

}  // namespace

ShapingType TBaseFont::GetShapingType() const {
  const auto isKnown = [this] { return !fFlags.Unknown(kFontShapingTypeMask); };
  if (!isKnown()) {
    const bool hasMorphTable = GetCommonTable(Tag("amor"));
    // Asking may have converted the table, which then has said so.
    if (!isKnown()) {
      const ShapingType type = hasMorphTable                 ? ShapingType::Morph
                               : GetCommonTable(Tag("GSUB")) ? ShapingType::OpenType
                                                             : ShapingType::None;
      KeepShapingType(fFlags, type);
    }
  }
  return ShapingType(fFlags.Known(kFontShapingTypeMask) >> kShapingTypeShift);
}

void TBaseFont::SetConvertedTables(const PLData* morx, const PLData* ltag) const {
  if (morx) KeepShapingType(fFlags, ShapingType::ConvertedMorph);  // before anyone sees the table
  fTables.SetConverted(morx, ltag);
  fAttributes.Set(kQLFontMorxConversionResultAttribute, PLBooleanOf(morx));
}

int TBaseFont::GetScriptAnalysisValue() const {
  enum { kAnalyse = 1, kIgnore = 2 };
  if (const auto known = PLIntegerOf(fAttributes.Copy(kQLFontIgnoreScriptAnalysisAttribute))) {
    return *known ? kIgnore : kAnalyse;
  }
  const auto value = int(PLIntegerOf(CopyXTPropertyValue(kXTFontPropertyIgnoreScriptAnalysis)).value_or(0));
  if (value && value != kIgnore) return value;
  // The CJK fonts of the interface treat their scripts alike, whatever their tables list. Itemization would
  // take most of the time of Japanese labels.
  const bool ignore = value == kIgnore || (IsKestrelFont() && IsCJK()) ||
                      (OTL::IgnoreScriptAnalysis(GetCommonTable(Tag("GSUB"))) &&
                       OTL::IgnoreScriptAnalysis(GetCommonTable(Tag("GPOS"))));
  fAttributes.Set(kQLFontIgnoreScriptAnalysisAttribute, PLNumber::Make(int32_t(ignore)));
  return ignore ? kIgnore : kAnalyse;
}

// --- Features

TPLRef<PLArray> TBaseFont::CopyFeatures(bool withCustomFeatures) const {
  return CopyFeaturesInternal(*this, withCustomFeatures);
}

TPLRef<PLArray> TBaseFont::CopyFeaturesInternal(const TBaseFont& source, bool withCustomFeatures) const {
  const auto mayHave = [this](uint32_t tag) { return fTables.MayHave(tag); };
  const PLString* key = withCustomFeatures ? kQLFontFeaturesAttribute : &kFeaturesInternal;
  auto known = fAttributes.Copy(key);
  if (!known && (mayHave(Tag("feat")) || mayHave(Tag("GSUB")) || mayHave(Tag("GPOS")))) {
    known = PLShare(TFontFeatures(source, withCustomFeatures).GetFeatures());
    if (known) fAttributes.Set(key, known);
  }
  const auto* features = PLCast<PLArray>(known);
  return features && features->count() ? PLShare(features) : nullptr;
}

bool TBaseFont::HasFeature(uint16_t type, uint16_t selector) const {
  return bool(TFontFeatures(CopyFeatures(false)).GetFeatureSelector(type, selector));
}

TPLRef<PLData> TBaseFont::CopyOTFontFeatureTable() const {
  return fAttributes.Get<PLData>(
      &kOTFeatures, [this] { return GetCommonTable(Tag("morx")) ? nullptr : CreateOTFeatureTable(*this); });
}

bool TBaseFont::HasOTFontFeatureTable() const {
  return PLIsTrue(fAttributes.Get<PLBoolean>(
      &kHasOTFeatures, [this] { return PLShare(PLBooleanOf(CopyOTFontFeatureTable())); }));
}

namespace {

bool HasAnyFeature(const TBaseFont& face, std::initializer_list<uint32_t> tags) {
  const std::vector<uint32_t> features = GetOTFeatures(face);
  return std::ranges::find_first_of(features, tags) != features.end();
}

}  // namespace

bool TBaseFont::HasOpticalBoundsInGPOS() const {
  return fFlags.Once(kFontHasOpticalBoundsInGPOS, [this] {
    return HasAnyFeature(*this, {Tag("lfbd"), Tag("rtbd")});
  });
}

bool TBaseFont::HasCursiveAttachment() const {
  return fFlags.Once(kFontHasCursiveAttachment, [this] { return HasAnyFeature(*this, {Tag("curs")}); });
}
