#include "shaping/otl/ContextFilter.h"

#include "faces/tables/LayoutTables.h"
#include "shaping/otl/TGlyphIterator.h"

namespace OTL {

ContextFilter::ContextFilter(TableView subtable, ContextRules::Kind kind) {
  constexpr uint16_t kFormatOfSingleRule = 3;
  if (FormatOf(subtable) != kFormatOfSingleRule) return;
  ContextRules rules(subtable, kind, 0, 1);
  const ContextRule* const rule = rules.Next();
  if (!rule) return;
  Append(kBefore, rule->backtrack);
  Append(kBehind, rule->input);
  Append(kBehind, rule->lookahead);
}

void ContextFilter::Append(Side side, const GlyphPattern& pattern) {
  constexpr size_t kMostRecords = 32;  // more would leave few bits unset
  constexpr GlyphFilters kAnyGlyph({~uint64_t(0), ~uint64_t(0)});
  for (size_t i = 0; i < pattern.size() && fCounts[side] < kReach; ++i) {
    const TableView table = pattern.coverages.from(pattern.values[i]);
    const bool isSmall = Coverage(table, Coverage::Init::SearchOnly).RecordCount() <= kMostRecords;
    fFilters[side][fCounts[side]++] = isSmall ? Coverage(table).Filters() : kAnyGlyph;
  }
}

inline uint16_t ContextFilter::Neighbours::Nth(Side side, size_t index, TGlyphIterator& glyphs) {
  if (index == fKnown[side]) {
    const PLIndex start = glyphs.current;
    if (index > 0) glyphs.current = fOutermost[side];
    const bool isFound = side == kBefore ? glyphs.PrevContext() : glyphs.NextContext();
    fGlyphs[side][fKnown[side]++] = isFound ? glyphs.CurrentGlyphID() : kNoGlyph;
    fOutermost[side] = std::exchange(glyphs.current, start);
  }
  return fGlyphs[side][index];
}

bool ContextFilter::AdmitsNeighbours(TGlyphIterator& glyphs, Neighbours& neighbours) const {
  const auto admits = [&](Side side) {
    for (size_t i = 0; i < fCounts[side]; ++i) {
      const uint16_t glyph = neighbours.Nth(side, i, glyphs);
      if (glyphs.View().IsJoiner(glyph)) return true;  // the rule may be about the next one
      if (glyph == kNoGlyph || !fFilters[side][i].MayHave(glyph)) return false;
    }
    return true;
  };
  return admits(kBefore) && admits(kBehind);
}

}  // namespace OTL
