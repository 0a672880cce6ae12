// The lookups of features that an engine has chosen for single glyphs or whole syllables.
#include "shaping/TOpenTypeMorph.h"
#include "shaping/engines/indic/IndicClassTable.h"

namespace {

bool HasTag(const uint32_t* tags, uint32_t tag) {
  if (!tags) return false;
  while (*tags && *tags != tag) ++tags;
  return *tags;
}

OTL::FeatureBuffer FeaturesOf(const uint32_t* tags) {
  const uint32_t* end = tags;
  while (*end) ++end;
  return {tags, end};
}

PLRange SyllableAt(const TGlyphAuxDataList& auxData, size_t glyph) {
  size_t start = glyph, end = glyph + 1;
  while (start > 0 && auxData[start - 1].syllable == auxData[glyph].syllable) --start;
  while (end < auxData.size() && auxData[end].syllable == auxData[glyph].syllable) ++end;
  return {PLIndex(start), PLIndex(end - start)};
}

}  // namespace

void TOpenTypeMorph::SetLookups(const uint32_t* tags, OTL::GlyphLookups& plan) const {
  const size_t count = fAuxData.size();
  for (; *tags; ++tags) {
    OTL::PlannedLookups lookups;
    for (size_t start = 0, end; start < count; start = end) {
      end = start + 1;
      if (!HasTag(fAuxData[start].features, *tags)) continue;
      if (lookups.empty()) lookups = fGSUB->GetLookups({{*tags, 1}});
      if (lookups.empty()) break;
      while (end < count && fAuxData[end].syllable == fAuxData[start].syllable &&
             HasTag(fAuxData[end].features, *tags)) {
        ++end;
      }
      plan.SetLookupsInRange(lookups, {PLIndex(start), PLIndex(end - start)}, SyllableAt(fAuxData, start));
    }
  }
}

void TOpenTypeMorph::SetPresentationLookups(const uint32_t* tags, OTL::GlyphLookups& plan) const {
  const size_t count = fAuxData.size();
  const OTL::PlannedLookups lookups = fGSUB->GetLookups(FeaturesOf(tags));
  if (lookups.empty()) return;
  for (size_t start = 0, end; start < count; start = end) {
    for (end = start + 1; end < count && fAuxData[end].syllable == fAuxData[start].syllable;) ++end;
    plan.SetLookupsInRange(lookups, {PLIndex(start), PLIndex(end - start)}, SyllableAt(fAuxData, start));
  }
}

void TOpenTypeMorph::SetInitLookups(OTL::GlyphLookups& plan) const {
  constexpr uint32_t kKind = IndicClass::kCategory | IndicClass::kPosition;
  constexpr uint32_t kSignBeforeBase = IndicClass::kMatra | IndicClass::kBefore;
  const OTL::PlannedLookups lookups = fGSUB->GetLookups({{Tag("init"), 1}});
  for (size_t i = 0; i < fAuxData.size() && !lookups.empty(); ++i) {
    const bool beginsSyllable = i == 0 || fAuxData[i].syllable != fAuxData[i - 1].syllable;
    const bool beginsWord =
        i == 0 || (fAuxData[i - 1].classWord & IndicClass::kCategory) == IndicClass::kOther;
    if (beginsSyllable && beginsWord && (fAuxData[i].classWord & kKind) == kSignBeforeBase)
      plan.SetLookupsInRange(lookups, {PLIndex(i), 1}, SyllableAt(fAuxData, i));
  }
}
