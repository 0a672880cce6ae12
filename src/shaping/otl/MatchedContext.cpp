#include "shaping/otl/MatchedContext.h"

#include <algorithm>

namespace OTL {

bool MatchedContext::Find(TableView subtable, ContextRules::Kind kind, uint32_t coverageIndex,
                          TGlyphIterator& glyphs) {
  ContextRules rules(subtable, kind, glyphs.CurrentGlyphID(), coverageIndex);
  positions.assign(1, glyphs.current);
  while (const ContextRule* rule = rules.Next()) {
    if (!Fits(*rule, glyphs)) continue;
    positions.resize(rule->input.size() + 1);  // earlier rules may have looked further
    records = rule->records;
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

  const PLIndex start = glyphs.current;
  const auto fits = [&](const GlyphPattern& pattern, PLIndex from, PLIndex& outermost, const auto& step) {
    glyphs.current = from;
    bool matches = true;
    for (size_t i = 0; matches && i < pattern.size(); ++i)
      matches = step() && pattern.Matches(i, glyphs.CurrentGlyphID());
    outermost = glyphs.current;
    glyphs.current = start;
    return matches;
  };
  return fits(rule.backtrack, start, first, [&] { return glyphs.PrevContext(); }) &&
         fits(rule.lookahead, positions[inputCount], last, [&] { return glyphs.NextContext(); });
}

void MatchedContext::ClearSafeToBreakAfter(TRunGlue& glyphs) const {
  const auto [low, high] = std::minmax(first, last);
  glyphs.ClearSafeToBreakAfter({low, high - low + 1});
}

}  // namespace OTL
