// Drives a 'GPOS' pass: lookup by lookup, over the glyphs that each covers.
#include "shaping/otl/PositioningPass.h"

namespace OTL {

// The lookup types that can apply to a text of one glyph.
static bool ConcernsSingleGlyphs(uint16_t type) {
  return type == kSinglePositioning || type == kContextualPositioning || type == kChainedPositioning;
}

void GPOS::ApplyLookups(TRunGlue& glyphs, const PlannedLookups& lookups, SyncState& sync) const {
  std::optional<PositioningPass> pass;  // many short runs need none
  for (const PlannedLookup& planned : lookups) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    if (!lookup || !lookup->CoversAny(glyphs.Filters(), glyphs.Coverage())) continue;
    const uint16_t type = lookup->Type();
    if (glyphs.length() == 1 && !ConcernsSingleGlyphs(type)) continue;
    if (!pass) pass.emplace(*this, glyphs);
    const bool isReversed = type == kCursiveAttachment && lookup->Table().Flag() & kRightToLeft;
    TGlyphIterator at(glyphs, isReversed ? -glyphs.Direction() : glyphs.Direction(), {0, glyphs.length()},
                      lookup->Ignored(GlyphDefinitions()));
    if (type == kPairPositioning) {
      sync.changed |= pass->ApplyPairPosFast(*lookup, planned.lookup, at);
    } else {
      while (at.NextCoveredBy(*lookup)) sync.changed |= pass->ApplyLookup(*lookup, at);
    }
  }
}

GPOS::SinglePosAdjustments GPOS::GetSinglePosAdjustments(const PlannedLookups& lookups, uint16_t glyph,
                                                         ItemVariationStore::Coordinates coordinates) const {
  for (const PlannedLookup& planned : lookups) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    if (!lookup || lookup->Type() != kSinglePositioning) continue;
    for (const Lookup::Subtable& subtable : lookup->Subtables()) {
      const uint32_t coverageIndex = subtable.coverage.Search(glyph);
      const auto value = coverageIndex ? FindSinglePosValue(subtable.table, coverageIndex - 1) : std::nullopt;
      if (!value) continue;
      const auto valueOf = [&](auto field) { return value->Value(field, GlyphDefinitions(), coordinates); };
      return {valueOf(ValueRecord::kXPlacement), valueOf(ValueRecord::kYPlacement),
              valueOf(ValueRecord::kXAdvance), valueOf(ValueRecord::kYAdvance)};
    }
  }
  return {};
}

}  // namespace OTL
