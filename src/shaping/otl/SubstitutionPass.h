// Applies 'GSUB' lookups of all types, glyph by glyph.
#pragma once

#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"
#include "shaping/otl/MatchedContext.h"
#include "text/glue/GlyphGrowth.h"

namespace OTL {

class SubstitutionPass {
 public:
  // The direction is that of the text. Lookups that go against it bring their own iterator.
  SubstitutionPass(const GSUB& gsub, TRunGlue& glyphs, int direction,
                   const GSUB::SubstitutionCallback& callback);

  // Applies a lookup to the glyphs that it is planned for (GSUBLookups.cpp).
  bool ApplyStep(const Lookup& lookup, const GlyphLookups::Step& step,
                 std::span<const GlyphLookups::Span> spans);
  // The glyph count passed its limit or could not grow, or nested lookups did not end.
  bool IsStopped() const { return fIsStopped; }

 private:
  // Where a subtable is applied.
  struct Place {
    TGlyphIterator& glyphs;
    uint32_t coverageIndex;
    uint16_t alternate;
    unsigned nesting;  // 1 for the lookups of the plan
  };
  // A rule whose lookups are being applied. Its positions follow the glyphs when these move.
  struct ActiveContext {
    MatchedContext& match;
    ActiveContext* outer;
  };

  PLRange Locate(PLRange planned);
  PLRange LocateAfterGrowth(PLRange planned);

  // SubstitutionPass.cpp
  // Applies the first subtable that fits at the current glyph. Where a lookup offers a choice, `alternate`
  // makes it. Afterwards the iterator stands on the last glyph that was dealt with.
  bool ApplyLookup(const Lookup& lookup, uint16_t alternate, TGlyphIterator& glyphs, unsigned nesting = 1);
  bool ApplyLookupSubtable(uint16_t type, TableView subtable, const Place& place);
  bool ApplyContextSubst(TableView subtable, ContextRules::Kind kind, const Place& place);
  bool ApplySubstLookupRecords(MatchedContext& match, const Place& place);
  void Substituted(PLRange replaced, PLIndex count);
  void MovePositions(MatchedContext& match, PLRange replaced, PLIndex count) const;

  // GlyphSubstitutions.cpp
  bool ApplySingleSubst(TableView subtable, const Place& place);
  bool ApplyMultipleSubst(TableView subtable, const Place& place);
  bool ApplyAlternateSubst(TableView subtable, const Place& place);
  bool ApplyLigatureSubst(TableView subtable, const Place& place);
  bool ApplyReverseChainSingleSubst(TableView subtable, const Place& place);
  void SetGlyph(const Place& place, uint16_t glyph);

  const GSUB& fGSUB;
  TRunGlue& fGlyphs;
  const int fDirection;
  const GSUB::SubstitutionCallback& fCallback;
  const PLIndex fPlannedLength;
  const PLIndex fMaxLength;
  GlyphGrowth fGrowth;
  RuleBudget fBudget;
  bool fIsStopped = false;
  size_t fDeletedGlyphs = 0;
  ActiveContext* fContext = nullptr;  // the innermost one
};

}  // namespace OTL
