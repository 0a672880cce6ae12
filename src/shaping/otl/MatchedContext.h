// Matches the rules of contextual and chained contextual lookups: GSUB types 5 and 6, GPOS types 7 and 8.
#pragma once

#include "faces/tables/ContextRules.h"
#include "shaping/otl/TGlyphIterator.h"

namespace OTL {

// Whether a rule may apply its nested lookups at this depth. Only damaged fonts go deeper.
bool MayApplyRule(unsigned nesting);

// How many subtables and rules a pass may try. The most complex fonts try some 2,000 for each glyph, while a
// small damaged one can have rules that apply each other without end.
class RuleBudget {
 public:
  explicit RuleBudget(int64_t rules) : fLeft(rules) {}
  static RuleBudget ForText(PLIndex glyphCount) { return RuleBudget((1 << 17) + (glyphCount << 13)); }
  bool Spend(size_t rules) { return (fLeft -= int64_t(rules)) >= 0; }
  // A nested lookup takes as long as many rules, and real fonts apply few of them to one glyph.
  bool SpendNestedLookups(size_t count) { return Spend(64 * count); }

 private:
  int64_t fLeft;
};

struct MatchedContext {
  TGlyphIterator::Positions positions;  // of the input sequence
  Array<SequenceLookupRecord> records;
  // The outermost glyphs of backtrack and lookahead, in the direction of the iterator.
  PLIndex first = 0, last = 0;

  // Finds the first rule of a subtable that fits the glyphs from the current one on. The iterator stays.
  bool Find(TableView subtable, ContextRules::Kind kind, uint32_t coverageIndex, TGlyphIterator& glyphs,
            RuleBudget& budget);

 private:
  bool Fits(const ContextRule& rule, TGlyphIterator& glyphs);
};

enum class MatchDirection : bool { Lookahead, Backtrack };

// Whether the backtrack or lookahead matches the pattern, past any ZWJ that it does not name. `outermost`
// becomes the last glyph that was looked at. The iterator stays.
bool MatchSequence(MatchDirection direction, const GlyphPattern& pattern, PLIndex from, PLIndex& outermost,
                   TGlyphIterator& glyphs);

// For a rule that did something: a line that is broken between these glyphs has to be shaped again.
void ClearSafeToBreakAfter(TRunGlue& glyphs, PLIndex first, PLIndex last);

}  // namespace OTL
