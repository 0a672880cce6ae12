// The rules of contextual lookups: which glyphs have to follow each other, and which lookups then apply to
// some of them. They are the same in GSUB and GPOS.
#pragma once

#include "shaping/otl/ClassDefTable.h"
#include "shaping/otl/Coverage.h"

namespace OTL {

constexpr size_t kMaxContextLength = 64;

struct SequenceLookupRecord {
  BE16 sequenceIndex;
  BE16 lookupListIndex;
};
static_assert(sizeof(SequenceLookupRecord) == 4);

// What some glyphs must be: their numbers, or else their classes or the offsets of their Coverage tables.
struct GlyphPattern {
  Array<BE16> values;
  const ClassDefTable* classes = nullptr;
  TableView coverages;

  size_t size() const { return values.size(); }
  bool Matches(size_t index, uint16_t glyph) const {
    const uint16_t value = values[index];
    if (classes) return *classes && classes->ClassOf(glyph) == value;
    if (coverages) return Coverage(coverages.from(value), Coverage::Init::SearchOnly).Search(glyph);
    return glyph == value;
  }
};

struct ContextRule {
  GlyphPattern input;      // behind the first glyph, which the subtable's coverage has matched
  GlyphPattern backtrack;  // before it, the nearest first
  GlyphPattern lookahead;  // behind the input
  Array<SequenceLookupRecord> records;
};

// The rules of a subtable that may begin with a glyph, in the order in which they are tried.
class ContextRules {
 public:
  enum class Kind : bool { Contextual, Chained };
  ContextRules(TableView subtable, Kind kind, uint16_t glyph, uint32_t coverageIndex);
  ContextRules(const ContextRules&) = delete;
  ContextRules& operator=(const ContextRules&) = delete;

  // Null after the last rule, and where one does not fit into the table.
  const ContextRule* Next();

 private:
  class ListReader;
  enum class Found : uint8_t { Rule, Nothing, Damage };
  Found Read(ListReader lists, bool namesFirstGlyph);

  TableView fSubtable;
  Kind fKind;
  TableView fRuleSet;
  Array<BE16> fRuleOffsets;
  size_t fNext = 0;
  bool fHasOnlyRule = false;  // format 3
  ClassDefTable fInputClasses, fBacktrackClasses, fLookaheadClasses;
  ContextRule fRule;
};

}  // namespace OTL
