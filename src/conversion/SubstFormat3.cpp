/*
 * Reads three lists of coverage tables into glyph sets, then the lookup records, in the order the
 * subtable stores them. Sets are appended, so the rule should come in empty; after false it may be
 * partly filled.
 */
#include "conversion/SubstFormat3.h"

#include "faces/tables/LayoutTables.h"

bool ParseSubstFormat3(ConversionLimits& limits, TableView subtable, const GlyphList& ignored,
                       SubstFormat3& rule) {
  if (OTL::FormatOf(subtable) != 3) return false;
  OTL::ListReader lists(subtable, sizeof(BE16));
  for (GlyphSets* const sets : {&rule.backtrack, &rule.input, &rule.lookahead}) {
    for (const uint16_t coverageOffset : lists.Values(lists.Count())) {
      GlyphList set;
      const auto add = [&](uint16_t glyph, size_t) {
        if (Contains(ignored, glyph)) return true;
        // Repeated or falling glyphs are refused, which keeps each set strictly ascending: 5, 9, 9
        // fails at the second 9.
        if (!set.empty() && glyph <= set.back()) return false;
        set.push_back(glyph);
        return true;
      };
      if (!limits.Spend(limits.kStepsPerRecord)) return false;
      if (!limits.ForEachCoveredGlyph(subtable.from(coverageOffset), add)) return false;
      // A set left empty still goes in, so the other sets keep their positions.
      sets->push_back(std::move(set));
    }
  }
  const size_t recordCount = lists.Count();
  rule.records = lists.Records(recordCount);
  return !lists.IsDamaged() && rule.records.size() == recordCount && !rule.input.empty();
}
