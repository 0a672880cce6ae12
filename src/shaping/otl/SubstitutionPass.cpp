#include "shaping/otl/SubstitutionPass.h"

namespace OTL {

SubstitutionPass::SubstitutionPass(const GSUB& gsub, TRunGlue& glyphs, int direction,
                                   const GSUB::SubstitutionCallback& callback)
    : fGSUB(gsub),
      fGlyphs(glyphs),
      fDirection(direction),
      fCallback(callback),
      fPlannedLength(glyphs.length()),
      fMaxLength(kMostGrowth * glyphs.length()),
      fBudget(RuleBudget::ForText(glyphs.length())) {}

bool SubstitutionPass::ApplyLookup(const Lookup& lookup, uint16_t alternate, TGlyphIterator& glyphs,
                                   unsigned nesting) {
  const auto& subtables = lookup.Subtables();
  fIsStopped |= !fBudget.Spend(subtables.size());
  if (fIsStopped) return false;
  const uint16_t glyph = glyphs.CurrentGlyphID();
  const bool hasChoice = subtables.size() > 1;
  ContextFilter::Neighbours neighbours;
  for (const Lookup::Subtable& subtable : subtables) {
    if (hasChoice && !subtable.MayApply(glyph, glyphs, neighbours)) continue;
    const uint32_t coverageIndex = subtable.coverage.Search(glyph);
    if (coverageIndex &&
        ApplyLookupSubtable(lookup.Type(), subtable.table, {glyphs, coverageIndex, alternate, nesting}))
      return true;
  }
  return false;
}

bool SubstitutionPass::ApplyLookupSubtable(uint16_t type, TableView subtable, const Place& place) {
  const bool isFormat1 = FormatOf(subtable) == 1;
  switch (type) {
    case kSingleSubstitution:
      return ApplySingleSubst(subtable, place);
    case kMultipleSubstitution:
      return isFormat1 && ApplyMultipleSubst(subtable, place);
    case kAlternateSubstitution:
      return isFormat1 && ApplyAlternateSubst(subtable, place);
    case kLigatureSubstitution:
      return isFormat1 && ApplyLigatureSubst(subtable, place);
    case kContextualSubstitution:
      return ApplyContextSubst(subtable, ContextRules::Kind::Contextual, place);
    case kChainedSubstitution:
      return ApplyContextSubst(subtable, ContextRules::Kind::Chained, place);
    case kReverseChainedSubstitution:
      return isFormat1 && ApplyReverseChainSingleSubst(subtable, place);
    default:
      return false;
  }
}

// A rule that fits is the last one that is tried, also when its lookups change nothing.
bool SubstitutionPass::ApplyContextSubst(TableView subtable, ContextRules::Kind kind, const Place& place) {
  MatchedContext match;
  if (!match.Find(subtable, kind, place.coverageIndex, place.glyphs, fBudget)) return false;
  if (ApplySubstLookupRecords(match, place)) ClearSafeToBreakAfter(fGlyphs, match.first, match.last);
  return true;
}

bool SubstitutionPass::ApplySubstLookupRecords(MatchedContext& match, const Place& place) {
  fIsStopped |= !fBudget.SpendNestedLookups(match.records.size());
  if (!MayApplyRule(place.nesting)) return false;
  TGlyphIterator& glyphs = place.glyphs;
  const AllGlyphBits* const ignored = glyphs.ignored;
  ActiveContext context{match, fContext};
  fContext = &context;
  bool applied = false;
  for (const SequenceLookupRecord& record : match.records) {
    if (fIsStopped) break;
    if (record.sequenceIndex >= match.positions.size()) continue;
    const Lookup* const lookup = fGSUB.NthLookup(record.lookupListIndex);
    if (!lookup) continue;
    glyphs.current = match.positions[record.sequenceIndex];
    glyphs.ignored = lookup->Ignored(fGSUB.GlyphDefinitions());
    const size_t deletedBefore = fDeletedGlyphs;
    applied |= ApplyLookup(*lookup, 0, glyphs, place.nesting + 1);
    if (fDeletedGlyphs == deletedBefore) continue;
    const auto left = std::remove_if(match.positions.begin(), match.positions.end(),
                                     [&](PLIndex index) { return fGlyphs.GetGlyphID(index) == kNoGlyph; });
    match.positions.erase(left, match.positions.end());
  }
  fContext = context.outer;
  glyphs.ignored = ignored;
  if (!match.positions.empty()) glyphs.current = match.positions.back();
  return applied;
}

void SubstitutionPass::Substituted(PLRange replaced, PLIndex count) {
  if (count > 1) {
    for (ActiveContext* context = fContext; context; context = context->outer)
      MovePositions(context->match, replaced, count);
    fGrowth.Note(replaced.location, count - replaced.length);
  }
  if (fCallback) fCallback(replaced, count);
}

// After a multiple substitution, the rule's remaining sequence indices count the new glyphs too.
void SubstitutionPass::MovePositions(MatchedContext& match, PLRange replaced, PLIndex count) const {
  const PLIndex growth = count - replaced.length;
  const PLIndex oldFirst = fDirection > 0 ? replaced.location : replaced.end() - 1;
  const PLIndex newFirst = fDirection > 0 ? replaced.location : oldFirst + growth;
  const auto move = [&](PLIndex& index) {
    if (index >= replaced.end()) index += growth;
  };
  move(match.first);
  move(match.last);
  auto& positions = match.positions;
  const auto place = std::find(positions.begin(), positions.end(), oldFirst);
  for (PLIndex& position : positions) move(position);
  if (place == positions.end()) return;
  *place = newFirst;
  if (positions.size() + size_t(count) - 1 > kMaxContextLength) return;
  auto added = positions.insert(place + 1, size_t(count) - 1, newFirst);
  for (PLIndex i = 1; i < count; ++i) *added++ += fDirection * i;
}

}  // namespace OTL
