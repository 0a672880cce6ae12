#include "conversion/MorxSubtableBuilder.h"

#include <numeric>

void ForEachSubstitute(const PLData* lookupTable, const std::function<void(uint16_t, uint16_t)>& visit) {
  TVXTLookupTable(lookupTable).Iterate([&](size_t first, size_t last, uint16_t substitute) {
    if (substitute == GlyphTableBuilder::kNoSubstitute) return;
    for (size_t glyph = first; glyph <= last; ++glyph) visit(uint16_t(glyph), substitute);
  });
}

void AppendSubstitutes(TableBytes& subtable, const PLData* lookupTable) {
  constexpr uint16_t kTrimmedArray = 8;
  constexpr size_t kFirstGlyph = sizeof(BE16), kValues = 3 * sizeof(BE16);
  const TableView table(lookupTable);
  if (table.u16(0) != kTrimmedArray) return AppendData(subtable, table.bytes());
  AppendData(subtable, table.part(0, kValues).bytes());
  uint16_t glyph = table.u16(kFirstGlyph);
  for (const uint16_t substitute : table.arrayThatFits<BE16>(kValues, SIZE_MAX)) {
    Append2_BE(subtable, substitute != GlyphTableBuilder::kNoSubstitute ? substitute : glyph);
    ++glyph;
  }
}

void MorxSubtableBuilder::From(size_t glyphCount, MorxSubtableOptions options, MorxSubtable::Type type) {
  fOptions = {options.coverage | uint32_t(type), options.subFeatureFlags};
  fBitmap = CoverageBitmap(glyphCount);
}

TableBytes MorxSubtableBuilder::CreateSubtableDataInternal(uint64_t bodyLength) const {
  const uint64_t length = sizeof(MorxSubtable::Header) + bodyLength;
  TableBytes bytes;
  if (length >= UINT32_MAX) return bytes;
  bytes.reserve(length);
  AppendRecord(bytes,
               MorxSubtable::Header{BE32(length), BE32(fOptions.coverage), BE32(fOptions.subFeatureFlags)});
  return bytes;
}

template <class Entry>
bool MorxStateTableSubtableBuilder<Entry>::SetClasses(ClassTableBuilder& classes, const GlyphList& ignored,
                                                      size_t stateCount, ConversionLimits& limits) {
  if (!ignored.empty()) fIgnoredClass = classes.NewClass();
  for (const uint16_t glyph : ignored) classes.Set(glyph, *fIgnoredClass);
  fClassCount = classes.Count();
  if (fClassCount > kMostOfAnything || stateCount > kMostOfAnything) return false;
  if (!limits.Spend(ignored.size() + uint64_t(fClassCount) * stateCount)) return false;
  fStateArray.reserve(fClassCount * stateCount);
  fClassTable = classes.CreateLookupTable();
  return bool(fClassTable);
}

template <class Entry>
uint16_t MorxStateTableSubtableBuilder<Entry>::GetActionIndex(const Entry& entry) {
  const auto [found, isNew] = fEntryIndices.try_emplace(entry, uint16_t(fEntries.size()));
  if (isNew) fEntries.push_back(entry);
  return found->second;
}

template <class Entry>
void MorxStateTableSubtableBuilder<Entry>::AddFirstEntries() {
  GetActionIndex({});
  GetActionIndex(kStartAgain);
}

template <class Entry>
auto MorxStateTableSubtableBuilder<Entry>::AddState(const Entry& entry) -> Row {
  return {fStateArray.insert(fStateArray.end(), fClassCount, GetActionIndex(entry)), fClassCount};
}

template <class Entry>
void MorxStateTableSubtableBuilder<Entry>::AddStartStates(const std::function<void(Row)>& fill) {
  fill(AddState({}));
  const Row startOfLine = AddState({});
  std::copy_n(fStateArray.begin(), fClassCount, startOfLine.begin());
}

template <class Entry>
auto MorxStateTableSubtableBuilder<Entry>::AddMatchingState(uint16_t afterFailure) -> Row {
  const auto state = uint16_t(fStateArray.size() / fClassCount);
  const Row row = AddState({.newState = afterFailure, .flags = TVXTStateTable::kDontAdvance});
  const uint16_t stay = GetActionIndex({.newState = state});
  row[TVXTStateTable::kDeletedGlyph] = stay;
  if (fIgnoredClass) row[*fIgnoredClass] = stay;
  return row;
}

template <class Entry>
const Entry* MorxStateTableSubtableBuilder<Entry>::EntryFor(size_t state, size_t glyphClass) const {
  const size_t cell = state * fClassCount + glyphClass;
  return cell < fStateArray.size() && fStateArray[cell] < fEntries.size() ? &fEntries[fStateArray[cell]]
                                                                          : nullptr;
}

template <class Entry>
bool MorxStateTableSubtableBuilder<Entry>::StateNeedsAction(size_t state, size_t glyphClass) const {
  // The other types have their flags for marks and actions in the same bits.
  constexpr uint16_t kActionFlags =
      MorxLigatureEntry::kSetComponent | TVXTStateTable::kDontAdvance | MorxLigatureEntry::kPerformAction;
  const Entry* const entry = EntryFor(state, glyphClass);
  return entry && (entry->newState >= kFirstState || entry->flags & kActionFlags || entry->HasIndex());
}

// Marks the glyphs that lead out of the first state, or out of the one that glyphs without a class lead to.
template <class Entry>
void MorxStateTableSubtableBuilder<Entry>::PopulateBitmap(size_t glyphCount) {
  const Entry* const unclassed = EntryFor(TVXTStateTable::kStartOfText, TVXTStateTable::kOutOfBounds);
  const size_t secondStart = unclassed ? unclassed->newState : TVXTStateTable::kStartOfText;
  TVXTLookupTable(fClassTable.get()).Iterate([&](size_t first, size_t last, size_t glyphClass) {
    if (glyphClass >= fClassCount) return;
    if (!StateNeedsAction(TVXTStateTable::kStartOfText, glyphClass) &&
        !StateNeedsAction(secondStart, glyphClass))
      return;
    for (size_t glyph = first; glyph <= last && glyph < glyphCount; ++glyph) fBitmap.Add(uint16_t(glyph));
  });
}

template <class Entry>
TPLRef<PLData> MorxStateTableSubtableBuilder<Entry>::CreateStateTableData(
    std::initializer_list<std::span<const std::byte>> arrays) const {
  if (!fClassTable || fEntries.size() > kMostOfAnything) return nullptr;
  TInlineVector<uint64_t, 6> lengths{fClassTable->bytes().size(), sizeof(BE16) * fStateArray.size(),
                                     sizeof(Entry().Words()) * fEntries.size()};
  for (const auto array : arrays) lengths.push_back(array.size());
  uint64_t offset = sizeof(TVXTStateTable::Header) + sizeof(BE32) * arrays.size();

  TableBytes bytes = CreateSubtableDataInternal(std::accumulate(lengths.begin(), lengths.end(), offset));
  if (bytes.empty()) return nullptr;
  Append4_BE(bytes, uint32_t(fClassCount));
  for (const uint64_t length : lengths) Append4_BE(bytes, uint32_t(std::exchange(offset, offset + length)));
  AppendData(bytes, fClassTable->bytes());
  for (const uint16_t cell : fStateArray) Append2_BE(bytes, cell);
  for (const Entry& entry : fEntries) {
    for (const uint16_t word : entry.Words()) Append2_BE(bytes, word);
  }
  for (const auto array : arrays) AppendData(bytes, array);
  return PLMake<PLData>(std::move(bytes));
}

template class MorxStateTableSubtableBuilder<MorxStateEntryOne>;
template class MorxStateTableSubtableBuilder<MorxStateEntryTwo>;
