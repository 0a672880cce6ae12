#include "conversion/MorxInsertionSubtableBuilder.h"

#include "faces/tables/SubstitutionSubtable.h"

namespace {

// The noncontextual subtable can't tell an inserted glyph from one of the text.
bool ReplacesInsertedGlyph(const InsertionInputs& inputs) {
  GlyphList replaced;
  for (const InsertionInput& input : inputs) {
    if (input.replacement != input.glyph) replaced.push_back(input.glyph);
  }
  std::ranges::sort(replaced);
  return std::ranges::any_of(inputs, [&](const InsertionInput& input) {
    return std::ranges::any_of(input.inserted, [&](uint16_t glyph) { return Contains(replaced, glyph); });
  });
}

}  // namespace

bool InsertionInputsForMultipleSubst(ConversionLimits& limits, TableView subtable, bool reverse,
                                     InsertionInputs& inputs) {
  const OTL::SubstitutionSubtable sequences(subtable);
  if (sequences.Format() != 1 || !sequences.HoldsValues()) return false;
  return limits.ForEachCoveredGlyph(sequences.Coverage(), [&](uint16_t glyph, size_t index) {
    const auto sequence = sequences.ListAt(index);
    if (!sequence || !limits.Spend(limits.kStepsPerRecord + sequence.records.size())) return false;
    if (sequence.records.empty()) return true;
    InsertionInput input{glyph, {sequence.records.begin(), sequence.records.end()}, 0};
    if (reverse) std::ranges::reverse(input.inserted);
    input.replacement = input.inserted.back();
    input.inserted.pop_back();
    inputs.push_back(std::move(input));
    return true;
  });
}

// One state, and a class for each glyph that others are inserted before.
bool MorxInsertionSubtableBuilder::FromInsertionInputs(ConversionLimits& limits, MorxSubtableOptions options,
                                                       const InsertionInputs& inputs) {
  using Flags = MorxInsertionEntry::Flags;
  constexpr int kCountShift = std::countr_zero(uint16_t(Flags::kCurrentInsertCount));
  constexpr size_t kMostInserted = Flags::kCurrentInsertCount >> kCountShift;

  From(limits.GlyphCount(), options, MorxSubtable::Type::Insertion);
  if (ReplacesInsertedGlyph(inputs)) return false;
  ClassTableBuilder classes(limits.GlyphCount());
  std::vector<uint16_t> entryOfClass(ClassTableBuilder::kFirstClass, GetActionIndex({}));
  for (const InsertionInput& input : inputs) {
    const size_t count = input.inserted.size(), index = fInsertedGlyphs.size() / sizeof(BE16);
    if (count == 0 || input.glyph >= limits.GlyphCount()) continue;
    if (count > kMostInserted || index >= kNoMorxIndex) return false;
    classes.Set(input.glyph, classes.NewClass());
    fBitmap.Add(input.glyph);
    for (const uint16_t glyph : input.inserted) Append2_BE(fInsertedGlyphs, glyph);
    const auto flags =
        uint16_t(Flags::kCurrentIsKashidaLike | Flags::kCurrentInsertBefore | count << kCountShift);
    entryOfClass.push_back(GetActionIndex({.flags = flags, .firstIndex = uint16_t(index)}));
  }
  if (!SetClasses(classes, {}, kFirstState, limits)) return false;
  AddStartStates([&](Row row) { std::ranges::copy(entryOfClass, row.begin()); });
  return true;
}
