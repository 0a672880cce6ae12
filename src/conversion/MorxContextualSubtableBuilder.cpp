#include "conversion/MorxContextualSubtableBuilder.h"

#include <set>
#include <unordered_map>

namespace {

// A bit for each position of the rule at which a glyph may stand. Glyphs with equal masks share a class.
using AppearanceMask = uint64_t;
constexpr size_t kMostPositions = 64;

// Answers the classes of each position.
std::vector<GlyphList> AddGlyphClassesByAppearance(ClassTableBuilder& classes, const GlyphSets& positions) {
  std::unordered_map<uint16_t, AppearanceMask> masks;
  for (size_t i = 0; i < positions.size(); ++i) {
    for (const uint16_t glyph : positions[i]) masks[glyph] |= AppearanceMask(1) << i;
  }
  std::map<AppearanceMask, uint16_t> classOfMask;
  std::vector<GlyphList> classesOfPositions;
  for (const GlyphList& glyphs : positions) {
    std::set<AppearanceMask> own;
    for (const uint16_t glyph : glyphs) own.insert(masks[glyph]);
    GlyphList& list = classesOfPositions.emplace_back();
    for (const AppearanceMask mask : own) {
      const auto [found, isNew] = classOfMask.try_emplace(mask);
      if (isNew) found->second = classes.NewClass();
      list.push_back(found->second);
    }
  }
  for (const auto& [glyph, mask] : masks) classes.Set(glyph, classOfMask[mask]);
  return classesOfPositions;
}

}  // namespace

bool MorxContextualSubtableBuilder::FromSubstitution(ConversionLimits& limits, MorxSubtableOptions options,
                                                     const GlyphSets& before, const GlyphSets& after,
                                                     const PLData* substitutes, const GlyphList& ignored) {
  From(limits.GlyphCount(), options, MorxSubtable::Type::Contextual);
  GlyphSets positions = before;
  const size_t substituted = before.size(), last = substituted + after.size();
  positions.emplace_back();
  ForEachSubstitute(substitutes, [&](uint16_t glyph, uint16_t) { positions.back().push_back(glyph); });
  if (before.empty() || positions.back().empty() || last >= kMostPositions) return false;
  positions.insert(positions.end(), after.begin(), after.end());
  for (const GlyphList& glyphs : positions) {
    if (!limits.Spend(limits.kStepsPerRecord * glyphs.size())) return false;
  }

  ClassTableBuilder classes(limits.GlyphCount());
  const auto classesOfPositions = AddGlyphClassesByAppearance(classes, positions);
  if (!SetClasses(classes, ignored, kFirstState + last, limits)) return false;

  // The states count the positions that have matched.
  const auto fill = [&](Row row, size_t position) {
    MorxStateEntryTwo entry;
    if (position < last) {
      entry.newState = uint16_t(kFirstState + position);
      if (position == substituted) entry.flags = MorxContextualEntry::kSetMark;
    } else if (position == substituted) {
      entry.secondIndex = 0;  // the current glyph
    } else {
      entry.firstIndex = 0;  // the marked one
    }
    const uint16_t index = GetActionIndex(entry);
    for (const uint16_t glyphClass : classesOfPositions[position]) row[glyphClass] = index;
  };
  AddFirstEntries();
  AddStartStates([&](Row row) { fill(row, 0); });
  for (size_t position = 1; position <= last; ++position) fill(AddMatchingState(), position);
  PopulateBitmap(limits.GlyphCount());
  return SetSubstitutionTable({substitutes});
}

bool MorxContextualSubtableBuilder::SetSubstitutionTable(std::initializer_list<const PLData*> lookupTables) {
  if (std::ranges::count(lookupTables, nullptr)) return false;
  size_t offset = sizeof(BE32) * lookupTables.size();
  for (const PLData* const table : lookupTables)
    Append4_BE(fSubstitutionTable, uint32_t(std::exchange(offset, offset + table->bytes().size())));
  for (const PLData* const table : lookupTables) AppendData(fSubstitutionTable, table->bytes());
  return true;
}
