/*
 * Picks the rules of a contextual subtable that can start at one glyph and hands them out one at a
 * time. The constructor finds the rule set by format: by coverage index, by the class of the
 * glyph, or the subtable itself as a single rule. SetNeighbours, if called before Next, lets Next
 * drop most rules by a look at their first values. Next then has Read fill fRule, whose class and
 * coverage sources stay as the constructor set them while the values change with each rule.
 */
#include "faces/tables/ContextRules.h"

#include "faces/tables/LayoutTables.h"

namespace OTL {
namespace {

constexpr std::byte kEmptyClassDef[] = {std::byte(0), std::byte(2), std::byte(0), std::byte(0)};

// Format 2. The rule sets of formats 1 and 2 stand behind the header.
struct ClassContext : SubtableHeader {
  BE16 classDefOffset;
};
struct ChainedClassContext : SubtableHeader {
  BE16 backtrackClassDefOffset, inputClassDefOffset, lookaheadClassDefOffset;
};
static_assert(sizeof(ClassContext) == 6 && sizeof(ChainedClassContext) == 10);

// Without a table all glyphs have class 0.
ClassDefTable ClassesAt(TableView subtable, uint16_t offset) {
  return ClassDefTable(offset ? subtable.from(offset) : TableView(kEmptyClassDef));
}

}  // namespace

ContextRules::ContextRules(TableView subtable, Kind kind, uint16_t glyph, uint32_t coverageIndex)
    : fSubtable(subtable), fKind(kind) {
  const bool isChained = kind == Kind::Chained;
  const auto& chained = subtable.header<ChainedClassContext>();
  // Coverage::Search counts from 1, so a coverage index of 1 picks rule set 0. The count of the
  // rule sets stands right behind the header, whose size depends on format and kind.
  size_t set = coverageIndex - 1, ruleSetsAt = sizeof(SubtableHeader);
  switch (FormatOf(subtable)) {
    case 1:
      break;
    case 2:
      fInputClasses = ClassesAt(
          subtable, isChained ? chained.inputClassDefOffset : subtable.header<ClassContext>().classDefOffset);
      if (!fInputClasses) return;
      fRule.input.classes = &fInputClasses;
      // In format 2 the sets are ordered by the class of the first glyph, so the coverage index
      // plays no part.
      set = fInputClasses.ClassOf(glyph);
      ruleSetsAt = isChained ? sizeof(ChainedClassContext) : sizeof(ClassContext);
      break;
    case 3:
      // Offsets of the Coverage tables count from the subtable for all three sequences.
      fRule.input.coverages = fRule.backtrack.coverages = fRule.lookahead.coverages = subtable;
      fHasOnlyRule = true;
      return;
    default:
      return;
  }
  const uint16_t offset = CountedArray<BE16>(subtable, ruleSetsAt)[set];
  // An offset of 0 means that no rule begins here. fRuleOffsets stays empty, and Next answers null
  // at once.
  if (!offset) return;
  const RecordList<BE16> rules(subtable.from(offset));
  fRuleSet = rules.table;
  fRuleOffsets = rules.records;
  if (isChained && fRule.input.classes) {
    fBacktrackClasses = ClassesAt(subtable, chained.backtrackClassDefOffset);
    fLookaheadClasses = ClassesAt(subtable, chained.lookaheadClassDefOffset);
    // The patterns point at members of this object, so a copy would refer to the classes of the
    // original.
    fRule.backtrack.classes = &fBacktrackClasses;
    fRule.lookahead.classes = &fLookaheadClasses;
  }
}

void ContextRules::SetNeighbours(Neighbours neighbours) {
  // No glyph gives -1, which equals no 16-bit value, so a rule that needs a neighbour there is
  // refused.
  const auto valueOf = [](std::optional<uint16_t> glyph, const GlyphPattern& pattern) -> int32_t {
    return !glyph ? -1 : pattern.classes ? pattern.classes->ClassOf(*glyph) : *glyph;
  };
  // The glyph behind counts twice: it is the second of a longer input, or the first of the
  // lookahead when the input is one glyph long. Each has its own classes.
  fExpected = {valueOf(neighbours.before, fRule.backtrack), valueOf(neighbours.behind, fRule.input),
               valueOf(neighbours.behind, fRule.lookahead)};
}

// Only the nearest values are compared, so a rule that passes has still to be matched in full.
bool ContextRules::IsRefused(TableView rule) const {
  const auto words = rule.arrayThatFits<BE16>(0, rule.size());
  if (fKind == Kind::Contextual) {  // glyphCount, seqLookupCount, inputSequence
    return words[0] > 1 && words[2] != fExpected->input;
  }
  // Each of the three sequences stands behind its count. That of the input includes the first glyph.
  const size_t backtrackCount = words[0], input = 1 + backtrackCount, lookahead = input + 1;
  if (backtrackCount > 0 && words[1] != fExpected->backtrack) return true;
  // With two backtrack glyphs the input count is word 3. If it is 1, no input values follow: word
  // 4 is the lookahead count and word 5 its first value. A longer input takes that place, and the
  // lookahead is left to the full match.
  if (words[input] > 1) return words[input + 1] != fExpected->input;
  return words[lookahead] > 0 && words[lookahead + 1] != fExpected->lookahead;
}

const ContextRule* ContextRules::Next() {
  // The flag is cleared by the first call. The second finds no rule offsets and answers null. The
  // lists begin behind the format word.
  if (std::exchange(fHasOnlyRule, false))
    return Read(ListReader(fSubtable, sizeof(BE16)), true) == Found::Rule ? &fRule : nullptr;
  while (fNext < fRuleOffsets.size()) {
    const uint16_t offset = fRuleOffsets[fNext++];
    const TableView rule = fRuleSet.from(offset);
    if (!offset || (fExpected && IsRefused(rule))) continue;
    const Found found = Read(ListReader(rule), false);
    // The next call overwrites the rule that this points to.
    if (found == Found::Rule) return &fRule;
    // Damage ends the walk for good, while a rule with an unusable input length is only passed
    // over.
    if (found == Found::Damage) fNext = fRuleOffsets.size();
  }
  return nullptr;
}

ContextRules::Found ContextRules::Read(ListReader lists, bool namesFirstGlyph) {
  const bool isChained = fKind == Kind::Chained;
  if (isChained) fRule.backtrack.values = lists.Values(lists.Count());
  const size_t inputCount = lists.Count();
  // A contextual rule has both counts in front of its input; a chained one has the record count
  // behind the lookahead.
  size_t recordCount = isChained ? 0 : lists.Count();
  if (lists.IsDamaged()) return Found::Damage;
  // Must come before the subtraction below, which would wrap at 0.
  if (inputCount == 0 || inputCount > kMaxContextLength) return Found::Nothing;
  // Format 3 names a coverage for the first glyph too. Skipping it lets the input begin at the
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
