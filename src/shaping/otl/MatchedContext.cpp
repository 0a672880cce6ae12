#include "shaping/otl/MatchedContext.h"

#include <algorithm>

#include "core/ThreadStack.h"

namespace OTL {

bool MayApplyRule(unsigned nesting) {
  constexpr unsigned kMaxNestedLookups = 62;
  constexpr size_t kStackOfLookup = 8'192;
  return nesting <= kMaxNestedLookups && StackHasAvailable(kStackOfLookup);
}

// None where a ZWJ leaves open which they are.
static std::optional<ContextRules::Neighbours> NeighboursOf(TGlyphIterator& glyphs) {
  const PLIndex start = glyphs.current;
  ContextRules::Neighbours neighbours;
  if (glyphs.PrevContext()) neighbours.before = glyphs.CurrentGlyphID();
  glyphs.current = start;
  if (glyphs.NextContext()) neighbours.behind = glyphs.CurrentGlyphID();
  glyphs.current = start;
  const auto isJoiner = [&](std::optional<uint16_t> glyph) {
    return glyph && glyphs.View().IsJoiner(*glyph);
  };
  if (isJoiner(neighbours.before) || isJoiner(neighbours.behind)) return std::nullopt;
  return neighbours;
}

bool MatchedContext::Find(TableView subtable, ContextRules::Kind kind, uint32_t coverageIndex,
                          TGlyphIterator& glyphs, RuleBudget& budget) {
  ContextRules rules(subtable, kind, glyphs.CurrentGlyphID(), coverageIndex);
  positions.assign(1, glyphs.current);
  if (rules.size() > 1) {
    if (!budget.Spend(rules.size())) return false;
    if (const auto neighbours = NeighboursOf(glyphs)) rules.SetNeighbours(*neighbours);
  }
  while (const ContextRule* rule = rules.Next()) {
    if (!budget.Spend(1 + rule->backtrack.size() + rule->lookahead.size())) return false;
    if (!Fits(*rule, glyphs)) continue;
    positions.resize(rule->input.size() + 1);  // earlier rules may have looked further
    records = rule->records;
    glyphs.View().NoteContext(first, last);
    return true;
  }
  return false;
}

bool MatchedContext::Fits(const ContextRule& rule, TGlyphIterator& glyphs) {
  const size_t inputCount = rule.input.size();
  for (size_t i = 0; i < inputCount; ++i) {
    if (!glyphs.FindFollowing(positions, i + 1)) return false;
    if (!rule.input.Matches(i, glyphs.View().GetGlyphID(positions[i + 1]))) return false;
  }
  return MatchSequence(MatchDirection::Backtrack, rule.backtrack, positions[0], first, glyphs) &&
         MatchSequence(MatchDirection::Lookahead, rule.lookahead, positions[inputCount], last, glyphs);
}

bool MatchSequence(MatchDirection direction, const GlyphPattern& pattern, PLIndex from, PLIndex& outermost,
                   TGlyphIterator& glyphs) {
  const PLIndex start = std::exchange(glyphs.current, from);
  const auto goOn = [&] {
    return direction == MatchDirection::Backtrack ? glyphs.PrevContext() : glyphs.NextContext();
  };
  bool matches = true;
  for (size_t i = 0; matches && i < pattern.size(); ++i) {
    matches = goOn();
    while (matches && !pattern.Matches(i, glyphs.CurrentGlyphID()))
      matches = glyphs.View().IsJoiner(glyphs.CurrentGlyphID()) && goOn();
  }
  outermost = std::exchange(glyphs.current, start);
  return matches;
}

void ClearSafeToBreakAfter(TRunGlue& glyphs, PLIndex first, PLIndex last) {
  glyphs.ClearSafeToBreakAfter({std::min(first, last), std::abs(last - first) + 1});
}

}  // namespace OTL
