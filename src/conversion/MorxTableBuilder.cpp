/*
 * Lays out finished subtables as chains, and the chains as one table. Append collects subtables
 * with their coverage bitmaps, while features and defaultFlags are set from outside.
 * CreateTableData adds up TotalSize over the chains, then has AppendTo write each one. What
 * AppendTo writes must match TotalSize byte for byte, since the chain length and the padding come
 * from there.
 */
#include "conversion/MorxTableBuilder.h"

#include "faces/features/MasterFeatureMap.h"
#include "faces/tables/MorxTable.h"

namespace {

constexpr uint16_t kMorxVersion = 3;                     // the first with coverage bitmaps
constexpr MortFeatureEntry kAllFeaturesOff{0, 1, 0, 0};  // ends the entries of every chain

void AppendFeatureEntry(TableBytes& table, const MortFeatureEntry& entry) {
  AppendRecord(table, MorxChain::Feature{BE16(entry.type), BE16(entry.setting), BE32(entry.enableFlags),
                                         BE32(entry.disableFlags)});
}

}  // namespace

bool MorxChainBuilder::Append(TPLRef<PLData> data, const CoverageBitmap& bitmap, ConversionLimits& limits) {
  if (!data || !limits.Spend(data->bytes().size() + bitmap.Bytes().size())) return false;
  fSubtables.push_back({std::move(data), bitmap});
  return true;
}

// The new entry goes before the first one of its type and enables nothing. The exclusive or takes
// that first entry's own flag out of the flags it keeps: enabling 0x1 and keeping 0xFFFFFFFD gives
// 0xFFFFFFFC. A type without an entry must not be passed, as first is dereferenced.
void MorxChainBuilder::AddNoEffectExclusiveFeatures(std::span<const uint16_t> types) {
  for (const uint16_t type : types) {
    const auto first = std::ranges::find(features, type, &MortFeatureEntry::type);
    features.insert(
        first, {type, DefaultSettingForVXTFeatureType(type), 0, first->disableFlags ^ first->enableFlags});
  }
}

MorxChainBuilder::Size MorxChainBuilder::TotalSize(size_t glyphCount) const {
  uint64_t size = sizeof(MorxTable::ChainHeader) + sizeof(MorxChain::Feature) * (features.size() + 1);
  for (const Subtable& subtable : fSubtables)
    size += subtable.data->bytes().size() + sizeof(BE32) + CoverageBitmap::SizeFor(glyphCount);
  // Unsigned negation gives the distance to the next multiple of 4: a size of 30 needs 2 bytes, a
  // size of 32 none.
  const size_t padding = -size % 4;
  return {size + padding, padding};
}

void MorxChainBuilder::AppendTo(TableBytes& table, size_t glyphCount) const {
  const Size size = TotalSize(glyphCount);
  const size_t count = fSubtables.size();
  AppendRecord(table, MorxTable::ChainHeader{.defaultFlags = BE32(defaultFlags),
                                             .chainLength = BE32(size.total),
                                             .nFeatureEntries = BE32(features.size() + 1),
                                             .nSubtables = BE32(count)});
  for (const MortFeatureEntry& entry : features) AppendFeatureEntry(table, entry);
  AppendFeatureEntry(table, kAllFeaturesOff);
  for (const Subtable& subtable : fSubtables) AppendData(table, subtable.data->bytes());
  // Offsets count from the start of this array, so the first bitmap lies just past it: two
  // subtables with bitmaps of 10 bytes get 8 and 18. Each bitmap must have the size that SizeFor
  // gives for glyphCount.
  for (size_t i = 0; i < count; ++i)
    Append4_BE(table, uint32_t(sizeof(BE32) * count + CoverageBitmap::SizeFor(glyphCount) * i));
  for (const Subtable& subtable : fSubtables) AppendData(table, subtable.bitmap.Bytes());
  table.resize(table.size() + size.padding);
}

TPLRef<PLData> MorxTableBuilder::CreateTableData(size_t glyphCount) const {
  uint64_t size = sizeof(MorxTable::Header);
  for (const MorxChainBuilder& chain : fChains) size += chain.TotalSize(glyphCount).total;
  // Tested before anything is allocated; it also means that each chain length fits its 32-bit
  // field.
  if (size >= UINT32_MAX) return nullptr;

  TableBytes table;
  table.reserve(size);
  AppendRecord(
      table, MorxTable::Header{.version = BE16(kMorxVersion), .unused = {}, .nChains = BE32(fChains.size())});
  for (const MorxChainBuilder& chain : fChains) chain.AppendTo(table, glyphCount);
  return PLMake<PLData>(std::move(table));
}
