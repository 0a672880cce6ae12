// Queries of 'GSUB' without a text: whether lookups would substitute given glyphs, and which glyphs they
// cover.
#include "faces/tables/SubstitutionSubtable.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/MatchedContext.h"

namespace OTL {
namespace {

using Glyphs = std::span<const uint16_t>;

// How many rules and ligatures are looked at before a font counts as damaged.
constexpr int64_t kMaxRulesForAnswer = 1 << 16;
constexpr int64_t kMaxRulesOfFeatures = 1 << 22;

// Contextual lookups may nest, hence the budget and the limit on the depth.
class SubstitutionQuery {
 public:
  SubstitutionQuery(const GSUB& gsub, GSUB::Context context) : fGSUB(gsub), fContext(context) {}

  bool WouldSubstitute(uint16_t type, TableView subtable, uint32_t coverageIndex, Glyphs glyphs,
                       unsigned nesting = 1) {
    switch (type) {
      case kLigatureSubstitution:
        return FormatOf(subtable) == 1 && WouldSubstituteLigature(subtable, coverageIndex, glyphs);
      case kContextualSubstitution:
        return WouldSubstituteContext(subtable, ContextRules::Kind::Contextual, coverageIndex, glyphs,
                                      nesting);
      case kChainedSubstitution:
        return WouldSubstituteContext(subtable, ContextRules::Kind::Chained, coverageIndex, glyphs, nesting);
      default:
        return false;
    }
  }

 private:
  bool WouldSubstituteLigature(TableView subtable, uint32_t coverageIndex, Glyphs glyphs) {
    const auto ligatures = SubstitutionSubtable(subtable).ListAt(coverageIndex - 1);
    return FindLigature(ligatures, [&](uint16_t, const Array<BE16>& components) {
      return fBudget.Spend(1) && components.size() < glyphs.size() &&
             std::equal(components.begin(), components.end(), glyphs.begin() + 1);
    });
  }

  bool WouldSubstituteContext(TableView subtable, ContextRules::Kind kind, uint32_t coverageIndex,
                              Glyphs glyphs, unsigned nesting) {
    ContextRules rules(subtable, kind, glyphs[0], coverageIndex);
    while (const ContextRule* rule = rules.Next()) {
      if (!fBudget.Spend(1)) return false;
      if (fContext == GSUB::Context::Missing && (rule->backtrack.size() || rule->lookahead.size())) continue;
      const GlyphPattern& input = rule->input;
      if (input.size() >= glyphs.size()) continue;
      size_t i = 0;
      while (i < input.size() && input.Matches(i, glyphs[i + 1])) ++i;
      if (i == input.size() && WouldSubstituteLookupRecords(rule->records, glyphs, nesting)) return true;
    }
    return false;
  }

  // A nested lookup may find what it needs at any later glyph.
  bool WouldSubstituteLookupRecords(const Array<SequenceLookupRecord>& records, Glyphs glyphs,
                                    unsigned nesting) {
    if (!MayApplyRule(nesting)) return false;
    for (const SequenceLookupRecord& record : records) {
      const Lookup* const lookup = fGSUB.NthLookup(record.lookupListIndex);
      if (!lookup) continue;
      for (const Lookup::Subtable& subtable : lookup->Subtables()) {
        for (size_t i = record.sequenceIndex; i < glyphs.size(); ++i) {
          if (!fBudget.Spend(1)) return false;
          const uint32_t coverageIndex = subtable.coverage.Search(glyphs[i]);
          if (coverageIndex &&
              WouldSubstitute(lookup->Type(), subtable.table, coverageIndex, glyphs.subspan(i), nesting + 1))
            return true;
        }
      }
    }
    return false;
  }

  const GSUB& fGSUB;
  const GSUB::Context fContext;
  RuleBudget fBudget{kMaxRulesForAnswer};
};

bool VisitCoverage(const Lookup::Subtable& subtable, const GSUB::VisitGlyphs& visit) {
  return subtable.coverage.Iterate([&](uint16_t first, uint16_t last, uint16_t) {
    visit(first, last);
    return true;
  });
}

// A ligature needs its second glyph as much as its first, and fewer texts have that. Where a ligature has no
// second glyph, all first ones are visited. False when the table is damaged or too absurd to be walked
// through.
bool VisitSecondGlyphs(const Lookup::Subtable& subtable, RuleBudget& budget, const GSUB::VisitGlyphs& visit) {
  const SubstitutionSubtable sets(subtable.table);
  bool hasSingleGlyphs = false, isWalked = sets.HoldsValues();
  for (size_t i = 0; i < sets.Values().size() && isWalked; ++i) {
    isWalked = budget.Spend(1);
    FindLigature(sets.ListAt(i), [&](uint16_t, const Array<BE16>& components) {
      components.empty() ? void(hasSingleGlyphs = true) : visit(components[0], components[0]);
      isWalked &= budget.Spend(1);
      return !isWalked;
    });
  }
  return isWalked && (!hasSingleGlyphs || VisitCoverage(subtable, visit));
}

}  // namespace

PlannedLookups GSUB::GetSingleSubstLookups(const FeatureBuffer& features) const {
  PlannedLookups lookups = GetLookups(features);
  const auto isOther = [&](const PlannedLookup& planned) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    return !lookup || lookup->Type() != kSingleSubstitution;
  };
  lookups.erase(std::remove_if(lookups.begin(), lookups.end(), isOther), lookups.end());
  return lookups;
}

bool GSUB::WouldSubstituteSubtable(const Lookup& lookup, const Lookup::Subtable& subtable,
                                   uint32_t coverageIndex, Glyphs glyphs, Context context) const {
  return SubstitutionQuery(*this, context)
      .WouldSubstitute(lookup.Type(), subtable.table, coverageIndex, glyphs);
}

bool GSUB::AddShapingGlyphs(const PlannedLookups& lookups, const VisitGlyphs& visit) const {
  RuleBudget budget(kMaxRulesOfFeatures);
  for (const PlannedLookup& planned : lookups) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    if (!lookup) continue;
    const bool isLigature = lookup->Type() == kLigatureSubstitution;
    for (const Lookup::Subtable& subtable : lookup->Subtables()) {
      if (!(isLigature ? VisitSecondGlyphs(subtable, budget, visit) : VisitCoverage(subtable, visit)))
        return false;
    }
  }
  return true;
}

bool GSUB::AddCoveredGlyphs(const PlannedLookups& lookups, const VisitGlyphs& visit) const {
  for (const PlannedLookup& planned : lookups) {
    const Lookup* const lookup = NthLookup(planned.lookup);
    if (!lookup) continue;
    for (const Lookup::Subtable& subtable : lookup->Subtables()) {
      if (!VisitCoverage(subtable, visit)) return false;
    }
  }
  return true;
}

}  // namespace OTL
