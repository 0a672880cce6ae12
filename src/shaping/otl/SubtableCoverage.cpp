// Finds the Coverage table of the first input glyph, for each type and format of subtable.
#include "shaping/otl/GPOS.h"
#include "shaping/otl/GSUB.h"

namespace OTL {
namespace {

Coverage CoverageOf(TableView subtable) {
  return Coverage(subtable.from(subtable.header<SubtableHeader>().coverageOffset));
}

// In formats 1 and 2 the coverage is that of the first glyph. Format 3 has one for each glyph.
Coverage ContextCoverage(TableView subtable, ContextRules::Kind kind) {
  const uint16_t format = FormatOf(subtable);
  if (format == 1 || format == 2) return CoverageOf(subtable);
  if (format != 3) return {};
  ListReader lists(subtable, sizeof(format));
  const size_t count = lists.Count();
  if (kind == ContextRules::Kind::Chained) lists.Values(count);  // the backtrack
  lists.Count();
  return Coverage(subtable.from(lists.Values(1)[0]));
}

}  // namespace

Coverage GSUB::GetCoverageForSubtable(uint16_t type, TableView subtable) const {
  switch (type) {
    case kContextualSubstitution:
      return ContextCoverage(subtable, ContextRules::Kind::Contextual);
    case kChainedSubstitution:
      return ContextCoverage(subtable, ContextRules::Kind::Chained);
    case kGSUBExtension:
      return {};
    default:
      return type <= kReverseChainedSubstitution ? CoverageOf(subtable) : Coverage();
  }
}

Coverage GPOS::GetCoverageForSubtable(uint16_t type, TableView subtable) const {
  switch (type) {
    case kContextualPositioning:
      return ContextCoverage(subtable, ContextRules::Kind::Contextual);
    case kChainedPositioning:
      return ContextCoverage(subtable, ContextRules::Kind::Chained);
    default:
      return type < kGPOSExtension ? CoverageOf(subtable) : Coverage();
  }
}

}  // namespace OTL
