#include "fonts/face/TBaseFont.h"
#include "shaping/otl/PositioningPass.h"

namespace OTL {

// With one glyph there is nothing to stand beside.
static bool ConcernsSingleGlyphs(uint16_t type) {
  return type == kSinglePositioning || type == kContextualPositioning || type == kChainedPositioning;
}

void GPOS::ApplyLookups(TRunGlue& glyphs, const PlannedLookups& lookups, SyncState& sync) const {
  const uint16_t kern = FirstKernLookup();
  PositioningPass pass(*this, glyphs);
  const auto lock = LockLookups();
  for (const PlannedLookup& planned : lookups) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    if (!lookup || !lookup->CoversAny(glyphs.Filters(), glyphs.Coverage())) continue;
    const uint16_t type = lookup->Type();
    if (glyphs.length() == 1 && !ConcernsSingleGlyphs(type)) continue;
    const bool isReversed = type == kCursiveAttachment && lookup->Table().Flag() & kRightToLeft;
    TGlyphIterator at(glyphs, isReversed ? -glyphs.Direction() : glyphs.Direction(), {0, glyphs.length()},
                      lookup->Ignored(GlyphDefinitions()));
    if (type == kPairPositioning && planned.lookup == kern) {
      sync.changed |= pass.ApplyPairPosFast(*lookup, at);
    } else {
      while (at.NextCoveredBy(*lookup)) sync.changed |= pass.ApplyLookup(*lookup, at);
    }
  }
}

uint16_t GPOS::FirstKernLookup() const {
  constexpr uint16_t kUnknown = 0xFFFF;
  std::atomic<uint16_t>& known = Face()->GetGPOSKernLookup();
  uint16_t first = known.load(std::memory_order_relaxed);
  if (first != kUnknown) return first;
  first = 0;
  IterateFeatureTables(Table(), GetFeatureListTable(Table()),
                       [&](uint32_t tag, const FeatureTable& feature, bool& stop) {
                         stop = tag == Tag("kern");
                         if (stop) first = feature.LookupIndices()[0];
                         return true;
                       });
  known.store(first, std::memory_order_relaxed);
  return first;
}

GPOS::SinglePosAdjustments GPOS::GetSinglePosAdjustments(const PlannedLookups& lookups, uint16_t glyph,
                                                         ItemVariationStore::Coordinates coordinates) const {
  const auto lock = LockLookups();
  for (const PlannedLookup& planned : lookups) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    if (!lookup || lookup->Type() != kSinglePositioning) continue;
    for (const Lookup::Subtable& subtable : lookup->Subtables()) {
      const uint32_t coverageIndex = subtable.coverage.Search(glyph);
      const auto value = coverageIndex ? FindSinglePosValue(subtable.table, coverageIndex - 1) : std::nullopt;
      if (!value) continue;
      return {value->Value(ValueRecord::kXPlacement, GlyphDefinitions(), coordinates),
              value->Value(ValueRecord::kXAdvance, GlyphDefinitions(), coordinates)};
    }
  }
  return {};
}

}  // namespace OTL
