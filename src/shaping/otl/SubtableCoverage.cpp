// Where each kind of subtable keeps the glyphs at which it may begin to apply.
#include "shaping/otl/GPOS.h"
#include "shaping/otl/GSUB.h"

namespace OTL {
namespace {

Coverage CoverageAt(TableView subtable, size_t offsetField) {
  return subtable.holds(offsetField, 2) ? Coverage(subtable.from(subtable.u16(offsetField))) : Coverage();
}

// In formats 1 and 2 the coverage is that of the first glyph. Format 3 has one for each glyph.
Coverage ContextCoverage(TableView subtable, size_t firstOfFormat3) {
  const uint16_t format = subtable.u16(0);
  return format == 1 || format == 2 ? CoverageAt(subtable, 2)
         : format == 3              ? CoverageAt(subtable, firstOfFormat3)
                                    : Coverage();
}

// The glyphs before the context come first, each with a coverage.
size_t FirstInputCoverage(TableView chained) { return 4 + chained.u16(2) * sizeof(BE16) + 2; }

}  // namespace

Coverage GSUB::GetCoverageForSubtable(uint16_t type, TableView subtable) const {
  switch (type) {
    case kContextualSubstitution:
      return ContextCoverage(subtable, 6);
    case kChainedSubstitution:
      return ContextCoverage(subtable, FirstInputCoverage(subtable));
    case kGSUBExtension:
      return {};
    default:
      return type <= kReverseChainedSubstitution ? CoverageAt(subtable, 2) : Coverage();
  }
}

Coverage GPOS::GetCoverageForSubtable(uint16_t type, TableView subtable) const {
  switch (type) {
    case kContextualPositioning:
      return ContextCoverage(subtable, 6);
    case kChainedPositioning:
      return ContextCoverage(subtable, FirstInputCoverage(subtable));
    default:
      return type < kGPOSExtension ? CoverageAt(subtable, 2) : Coverage();
  }
}

}  // namespace OTL
