// The rules of contextual and chained contextual subtables, formats 1 to 3: a backtrack, input and lookahead
// sequence, and the nested lookups. They are the same in GSUB (types 5 and 6) and GPOS (types 7 and 8).
#pragma once

#include <optional>

#include "faces/tables/ClassDefTable.h"
#include "faces/tables/Coverage.h"

namespace OTL {

constexpr size_t kMaxContextLength = 64;

struct SequenceLookupRecord {
  BE16 sequenceIndex;
  BE16 lookupListIndex;
};
static_assert(sizeof(SequenceLookupRecord) == 4);

// A sequence to match: glyph IDs (format 1), classes (format 2) or offsets of Coverage tables (format 3).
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

// Reads lists of numbers that follow each other. Where one does not fit, those behind it don't either.
class ListReader {
 public:
  explicit ListReader(TableView table, size_t at = 0) : fTable(table), fAt(at) {}

  bool IsDamaged() const { return fIsDamaged; }
  size_t Count() {
    fIsDamaged |= !fTable.holds(fAt, 2);
    fAt += 2;
    return fTable.u16(fAt - 2);
  }
  Array<BE16> Values(size_t count) {
    const auto values = fTable.array<BE16>(fAt, count);
    fIsDamaged |= values.size() != count;
    fAt += count * sizeof(BE16);
    return values;
  }
  Array<SequenceLookupRecord> Records(size_t count) const {  // as many as fit
    return fTable.arrayThatFits<SequenceLookupRecord>(fAt, count);
  }

 private:
  TableView fTable;
  size_t fAt;
  bool fIsDamaged = false;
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

  size_t size() const { return fHasOnlyRule ? 1 : fRuleOffsets.size(); }
  // The glyphs next to the first one, where the text has any. Most rules are refused by these alone, and Next
  // passes over them without reading them.
  struct Neighbours {
    std::optional<uint16_t> before, behind;
  };
  void SetNeighbours(Neighbours neighbours);

  // Null after the last rule, and where one does not fit into the table.
  const ContextRule* Next();

 private:
  enum class Found : uint8_t { Rule, Nothing, Damage };
  bool IsRefused(TableView rule) const;
  Found Read(ListReader lists, bool namesFirstGlyph);

  TableView fSubtable;
  Kind fKind;
  TableView fRuleSet;
  Array<BE16> fRuleOffsets;
  size_t fNext = 0;
  bool fHasOnlyRule = false;  // format 3
  ClassDefTable fInputClasses, fBacktrackClasses, fLookaheadClasses;
  ContextRule fRule;
  struct FirstValues {  // that the patterns of a rule must begin with; -1: they must be empty
    int32_t backtrack, input, lookahead;
  };
  std::optional<FirstValues> fExpected;
};

}  // namespace OTL
