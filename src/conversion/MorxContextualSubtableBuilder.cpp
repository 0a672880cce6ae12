#include "conversion/MorxContextualSubtableBuilder.h"

bool MorxContextualSubtableBuilder::FromRules(ConversionLimits& limits, MorxSubtableOptions options,
                                              std::span<const ContextRule> rules, bool isAgainstText,
                                              const GlyphList& ignored) {
  From(limits.GlyphCount(), options, MorxSubtable::Type::Contextual);
  ContextMachine machine(rules, isAgainstText);
  if (!machine.Build(limits)) return false;
  ClassTableBuilder classes(limits.GlyphCount());
  std::vector<uint16_t> numbers{TVXTStateTable::kOutOfBounds};
  while (numbers.size() < machine.ClassCount()) numbers.push_back(classes.NewClass());
  for (const auto& [glyph, glyphClass] : machine.Classes()) classes.Set(glyph, numbers[glyphClass]);
  const auto& states = machine.States();
  if (!SetClasses(classes, ignored, kFirstState + states.size() - 1, limits)) return false;

  const auto fill = [&](Row row, const std::vector<ContextMachine::Step>& steps) {
    for (size_t i = 0; i < steps.size(); ++i) {
      MorxStateEntryTwo entry;
      if (steps[i].state) entry.newState = uint16_t(kFirstState + steps[i].state - 1);
      if (steps[i].setsMark) entry.flags = MorxContextualEntry::kSetMark;
      entry.firstIndex = steps[i].markRule.value_or(kNoMorxIndex);
      entry.secondIndex = steps[i].currentRule.value_or(kNoMorxIndex);
      row[numbers[i]] = GetActionIndex(entry);
    }
  };
  AddFirstEntries();
  AddStartStates([&](Row row) { fill(row, states[0]); });
  for (size_t i = 1; i < states.size(); ++i) fill(AddMatchingState(), states[i]);
  PopulateBitmap(limits.GlyphCount());

  std::vector<TPLRef<PLData>> tables;
  for (const ContextRule& rule : rules) {
    GlyphTableBuilder table(limits.GlyphCount(), nullptr);
    for (const auto& [glyph, substitute] : rule.substitutes) table.Add(glyph, substitute);
    tables.push_back(table.CreateLookupTable());
  }
  return SetSubstitutionTable(tables);
}

bool MorxContextualSubtableBuilder::SetSubstitutionTable(std::span<const TPLRef<PLData>> lookupTables) {
  if (std::ranges::any_of(lookupTables, [](const auto& table) { return !table; })) return false;
  size_t offset = sizeof(BE32) * lookupTables.size();
  for (const auto& table : lookupTables)
    Append4_BE(fSubstitutionTable, uint32_t(std::exchange(offset, offset + table->bytes().size())));
  for (const auto& table : lookupTables) AppendSubstitutes(fSubstitutionTable, table);
  return true;
}
