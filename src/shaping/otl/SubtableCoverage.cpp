// Finds the Coverage table of the first input glyph, for each type and format of subtable.
#include "shaping/otl/GPOS.h"
#include "shaping/otl/GSUB.h"

namespace OTL {
namespace {

Coverage CoverageAt(TableView subtable, size_t offsetField) {
  return subtable.holds(offsetField, sizeof(BE16)) ? Coverage(TableAt(subtable, offsetField)) : Coverage();
}

// In formats 1 and 2 the coverage is that of the first glyph. Format 3 has one for each glyph.
Coverage ContextCoverage(TableView subtable, size_t firstOfFormat3) {
  const uint16_t format = FormatOf(subtable);
  return format == 1 || format == 2 ? CoverageAt(subtable, SubtableField::kCoverageOffset)
         : format == 3              ? CoverageAt(subtable, firstOfFormat3)
                                    : Coverage();
}

// The backtrack coverages come first.
size_t FirstInputCoverage(TableView chained) {
  const size_t backtrackCount = chained.u16(ChainedContext3Field::kBacktrackGlyphCount);
  const size_t inputGlyphCount =
      ChainedContext3Field::kBacktrackCoverageOffsets + backtrackCount * sizeof(BE16);
  return inputGlyphCount + sizeof(BE16);
}

}  // namespace

Coverage GSUB::GetCoverageForSubtable(uint16_t type, TableView subtable) const {
  switch (type) {
    case kContextualSubstitution:
      return ContextCoverage(subtable, Context3Field::kCoverageOffsets);
    case kChainedSubstitution:
      return ContextCoverage(subtable, FirstInputCoverage(subtable));
    case kGSUBExtension:
      return {};
    default:
      return type <= kReverseChainedSubstitution ? CoverageAt(subtable, SubtableField::kCoverageOffset)
                                                 : Coverage();
  }
}

Coverage GPOS::GetCoverageForSubtable(uint16_t type, TableView subtable) const {
  switch (type) {
    case kContextualPositioning:
      return ContextCoverage(subtable, Context3Field::kCoverageOffsets);
    case kChainedPositioning:
      return ContextCoverage(subtable, FirstInputCoverage(subtable));
    default:
      return type < kGPOSExtension ? CoverageAt(subtable, SubtableField::kCoverageOffset) : Coverage();
  }
}

}  // namespace OTL
