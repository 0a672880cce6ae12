// Glyphs that fit a contextual rule.
#pragma once

#include "shaping/otl/ContextRules.h"
#include "shaping/otl/TGlyphIterator.h"

namespace OTL {

constexpr unsigned kMaxNestedLookups = 62;  // each applied by a rule of the one before

struct MatchedContext {
  TGlyphIterator::Positions positions;  // of the glyphs that the rule may change
  Array<SequenceLookupRecord> records;
  // The outermost glyphs that had to be there, in the direction of the iterator.
  PLIndex first = 0, last = 0;

  // Finds the first rule of a subtable that fits the glyphs from the current one on. The iterator stays.
  bool Find(TableView subtable, ContextRules::Kind kind, uint32_t coverageIndex, TGlyphIterator& glyphs);

  // For a rule that did something: a line broken between its glyphs would have to be shaped again.
  void ClearSafeToBreakAfter(TRunGlue& glyphs) const;

 private:
  bool Fits(const ContextRule& rule, TGlyphIterator& glyphs);
};

}  // namespace OTL
