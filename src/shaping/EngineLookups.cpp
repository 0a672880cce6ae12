// Plans the lookups of the features that a script engine has assigned to single glyphs or whole syllables.
// Contextual lookups match only within the syllable.
#include <numeric>

#include "shaping/TOpenTypeMorph.h"
#include "shaping/engines/indic/IndicClassTable.h"

namespace {

// Each as a whole.
OTL::GlyphLookups::Spans SyllablesOf(const TGlyphAuxDataList& auxData) {
  OTL::GlyphLookups::Spans syllables;
  syllables.reserve(auxData.size());
  auxData.ForEachSyllable([&](PLRange glyphs) { syllables.push_back({glyphs, glyphs}); });
  return syllables;
}

// Bit n tells whether the features have the n-th of the tags.
uint32_t BitsOfFeatures(const uint32_t* features, const uint32_t* tags) {
  uint32_t bits = 0;
  for (; features && *features; ++features) {
    int n = 0;
    while (tags[n] && tags[n] != *features) ++n;
    if (tags[n]) bits |= 1u << n;
  }
  return bits;
}

// The same for each glyph. They share a few static lists of features.
TInlineVector<uint32_t, 64> FeatureBitsOfGlyphs(const TGlyphAuxDataList& auxData, const uint32_t* tags) {
  using List = std::pair<const uint32_t*, uint32_t>;
  TInlineVector<List, 8> lists;
  TInlineVector<uint32_t, 64> bits(auxData.size());
  for (size_t i = 0; i < bits.size(); ++i) {
    const uint32_t* const features = auxData[i].features;
    const List* list = std::ranges::find(lists, features, &List::first);
    if (list == lists.end()) list = &lists.emplace_back(features, BitsOfFeatures(features, tags));
    bits[i] = list->second;
  }
  return bits;
}

}  // namespace

void TOpenTypeMorph::SetLookups(const uint32_t* tags, OTL::GlyphLookups& plan) const {
  const auto syllables = SyllablesOf(fAuxData);
  const auto bits = FeatureBitsOfGlyphs(fAuxData, tags);
  const uint32_t ofAllGlyphs = std::reduce(bits.begin(), bits.end(), ~0u, std::bit_and());
  const uint32_t ofAnyGlyph = std::reduce(bits.begin(), bits.end(), 0u, std::bit_or());
  const auto wholeSyllables = plan.AddList(syllables);
  OTL::GlyphLookups::Spans spans;
  for (int n = 0; tags[n]; ++n) {
    if (!(ofAnyGlyph >> n & 1)) continue;
    const OTL::PlannedLookups& lookups = fGSUB.LookupsOf({tags[n]});
    if (lookups.empty()) continue;
    if (ofAllGlyphs >> n & 1) {
      plan.SetLookupsInList(lookups, wholeSyllables);
      continue;
    }
    const auto hasFeature = [&](PLIndex glyph) { return bits[size_t(glyph)] >> n & 1; };
    spans.clear();
    spans.reserve(syllables.size());
    for (const auto& [glyphs, syllable] : syllables) {
      for (PLIndex end = glyphs.location; end < glyphs.end(); ++end) {
        const PLIndex start = end;
        while (end < glyphs.end() && hasFeature(end)) ++end;
        if (end > start) spans.push_back({{start, end - start}, syllable});
      }
    }
    plan.SetLookupsInSpans(lookups, spans);
  }
}

void TOpenTypeMorph::SetPresentationLookups(const OTL::FeatureTags& tags, OTL::GlyphLookups& plan) const {
  plan.SetLookupsInSpans(fGSUB.LookupsOf(tags), SyllablesOf(fAuxData));
}

void TOpenTypeMorph::SetInitLookups(OTL::GlyphLookups& plan) const {
  constexpr uint32_t kKind = IndicClass::kCategory | IndicClass::kPosition;
  constexpr uint32_t kSignBeforeBase = IndicClass::kMatra | IndicClass::kBefore;
  OTL::GlyphLookups::Spans signs;
  for (const auto& [glyphs, syllable] : SyllablesOf(fAuxData)) {
    const auto first = size_t(glyphs.location);
    const uint32_t before =
        first == 0 ? IndicClass::kOther : fAuxData[first - 1].classWord & IndicClass::kCategory;
    const bool beginsWord = before == IndicClass::kOther || before == IndicClass::kSpace;
    if (beginsWord && (fAuxData[first].classWord & kKind) == kSignBeforeBase)
      signs.push_back({{glyphs.location, 1}, syllable});
  }
  plan.SetLookupsInSpans(fGSUB.LookupsOf({Tag("init")}), signs);
}
