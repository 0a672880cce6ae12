// The 'GSUB' table: single, multiple, alternate, ligature, contextual and reverse chaining substitution.
#pragma once

#include <functional>
#include <span>

#include "faces/tables/GCommon.h"
#include "shaping/otl/Lookup.h"
#include "text/glue/SyncState.h"

class TRunGlue;

namespace OTL {

class GlyphLookups;

class GSUB final : public GCommon {
 public:
  GSUB(const Font& font, TableView table, const GDEF& gdef, uint32_t scriptTag, uint32_t langSysTag)
      : GCommon(Kind::GSUB, font, table, gdef, scriptTag, langSysTag) {}
  Coverage GetCoverageForSubtable(uint16_t type, TableView subtable) const override;

  // Learns of substitutions: the glyphs that were replaced, and how many there are now. Not of glyphs that
  // are only deleted, nor of a sequence of one glyph that takes the place of one.
  using SubstitutionCallback = std::function<void(PLRange replaced, PLIndex count)>;

  // False when a substitution could not be finished or went on without end. What was done until then stays.
  bool ApplyLookups(TRunGlue& glyphs, int direction, const GlyphLookups& plan, SyncState& sync,
                    const SubstitutionCallback& callback = nullptr) const;

  // Text without any of these glyphs is left as it is by the plan.
  GlyphSet TriggersOf(const GlyphLookups& plan) const;

  // The lookups of the features that do single substitutions.
  PlannedLookups GetSingleSubstLookups(const FeatureBuffer& features) const;

  // Whether a ligature or contextual subtable would change glyphs that begin with one it covers. Backtrack
  // and lookahead are taken for granted, or rules that have any are passed over.
  enum class Context : bool { Granted, Missing };
  bool WouldSubstituteSubtable(const Lookup& lookup, const Lookup::Subtable& subtable, uint32_t coverageIndex,
                               std::span<const uint16_t> glyphs, Context context = Context::Granted) const;

  // Visits glyphs without which the lookups change nothing. False when it can't be told which these are.
  using VisitGlyphs = std::function<void(uint16_t first, uint16_t last)>;
  bool AddShapingGlyphs(const PlannedLookups& lookups, const VisitGlyphs& visit) const;
  // Visits all glyphs at which the lookups may begin.
  bool AddCoveredGlyphs(const PlannedLookups& lookups, const VisitGlyphs& visit) const;
};

}  // namespace OTL
