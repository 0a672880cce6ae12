/*
 * Walks through the contextual rules that may apply to a glyph, in the font's order. The
 * constructor picks the rule set by coverage index or class, or notes that the subtable is itself
 * the one rule. Next then reads rules one by one into a shared fRule, so a rule must be used
 * before the next call. That rule points to class tables within this object, which must stay in
 * place meanwhile.
 */
#include "fonts/tables/ContextRules.h"

#include "fonts/tables/LayoutTables.h"

namespace OTL {
namespace {

// A table of format 2 with no ranges, which is valid and gives class 0 throughout.
constexpr std::byte kEmptyClassDef[] = {std::byte(0), std::byte(2), std::byte(0), std::byte(0)};

// Without a table all glyphs have class 0.
ClassDefTable ClassesAt(TableView subtable, size_t offsetField) {
  const uint16_t offset = subtable.u16(offsetField);
  return ClassDefTable(offset ? subtable.from(offset) : TableView(kEmptyClassDef));
}

}  // namespace

ContextRules::ContextRules(TableView subtable, Kind kind, uint16_t glyph, uint32_t coverageIndex)
    : fSubtable(subtable), fKind(kind) {
  const bool isChained = kind == Kind::Chained;
  // Coverage indices count from 1 here and sets from 0. With classes, the set is chosen by the
  // glyph's class instead.
  size_t set = coverageIndex - 1, setsField = 4;
  switch (subtable.u16(0)) {
    case 1:
      break;
    case 2:
      if (isChained) {
        fBacktrackClasses = ClassesAt(subtable, 4);
        fInputClasses = ClassesAt(subtable, 6);
        fLookaheadClasses = ClassesAt(subtable, 8);
        fRule.backtrack.classes = &fBacktrackClasses;
        fRule.lookahead.classes = &fLookaheadClasses;
      } else {
        fInputClasses = ClassesAt(subtable, 4);
      }
      if (!fInputClasses) return;
      fRule.input.classes = &fInputClasses;
      set = fInputClasses.ClassOf(glyph);
      // Chained subtables have three class offsets before the count of sets, others just one: 4 +
      // 3 * 2 = 10 against 4 + 2 = 6.
      setsField = isChained ? 10 : 6;
      break;
    case 3:
      fRule.input.coverages = fRule.backtrack.coverages = fRule.lookahead.coverages = subtable;
      fHasOnlyRule = true;
      return;
    default:
      return;
  }
  const uint16_t offset = subtable.array<BE16>(setsField + 2, subtable.u16(setsField))[set];
  if (!offset) return;
  const RecordList<BE16> rules(subtable.from(offset));
  fRuleSet = rules.table;
  fRuleOffsets = rules.records;
}

const ContextRule* ContextRules::Next() {
  // The exchange clears the flag, so the rule is given out once and the next call falls through to
  // an empty list.
  if (std::exchange(fHasOnlyRule, false))
    return Read(ListReader(fSubtable, 2), true) == Found::Rule ? &fRule : nullptr;
  while (fNext < fRuleOffsets.size()) {
    const uint16_t offset = fRuleOffsets[fNext++];
    if (!offset) continue;
    const Found found = Read(ListReader(fRuleSet.from(offset)), false);
    if (found == Found::Rule) return &fRule;
    // Damage ends the whole set, whereas a rule of unusable length is skipped.
    if (found == Found::Damage) fNext = fRuleOffsets.size();
  }
  return nullptr;
}

ContextRules::Found ContextRules::Read(ListReader lists, bool namesFirstGlyph) {
  const bool isChained = fKind == Kind::Chained;
  if (isChained) fRule.backtrack.values = lists.Values(lists.Count());
  const size_t inputCount = lists.Count();
  // Chained rules have their record count last, after the lookahead. In others it comes right
  // after the input count, so it must be read before the values.
  size_t recordCount = isChained ? 0 : lists.Count();
  if (lists.IsDamaged()) return Found::Damage;
  if (inputCount == 0 || inputCount > kMaxContextLength) return Found::Nothing;
  // Format 3 lists a coverage for the first glyph too. Skipping it makes the values start at the
  // second glyph in all formats.
  if (namesFirstGlyph) lists.Values(1);
  fRule.input.values = lists.Values(inputCount - 1);
  if (isChained) {
    fRule.lookahead.values = lists.Values(lists.Count());
    recordCount = lists.Count();
  }
  fRule.records = lists.Records(recordCount);
  return lists.IsDamaged() ? Found::Damage : Found::Rule;
}

}  // namespace OTL
