#include "conversion/MorxTableBuilder.h"

#include "faces/features/MasterFeatureMap.h"

namespace {

constexpr uint16_t kMorxVersion = 3;  // the first with coverage bitmaps
constexpr size_t kMorxHeaderSize = 8, kChainHeaderSize = 16, kFeatureEntrySize = 12;
constexpr MortFeatureEntry kAllFeaturesOff{0, 1, 0, 0};  // ends the entries of every chain

void AppendFeatureEntry(TableBytes& table, const MortFeatureEntry& entry) {
  Append2_BE(table, entry.type);
  Append2_BE(table, entry.setting);
  Append4_BE(table, entry.enableFlags);
  Append4_BE(table, entry.disableFlags);
}

}  // namespace

bool MorxChainBuilder::Append(TPLRef<PLData> data, const CoverageBitmap& bitmap, ConversionLimits& limits) {
  if (!data || !limits.Spend(data->bytes().size() + bitmap.Bytes().size())) return false;
  fSubtables.push_back({std::move(data), bitmap});
  return true;
}

void MorxChainBuilder::AddNoEffectExclusiveFeatures(std::span<const uint16_t> types) {
  for (const uint16_t type : types) {
    const auto first = std::ranges::find(features, type, &MortFeatureEntry::type);
    features.insert(
        first, {type, DefaultSettingForVXTFeatureType(type), 0, first->disableFlags ^ first->enableFlags});
  }
}

MorxChainBuilder::Size MorxChainBuilder::TotalSize(size_t glyphCount) const {
  uint64_t size = kChainHeaderSize + kFeatureEntrySize * (features.size() + 1);
  for (const Subtable& subtable : fSubtables)
    size += subtable.data->bytes().size() + sizeof(BE32) + CoverageBitmap::SizeFor(glyphCount);
  const size_t padding = -size % 4;
  return {size + padding, padding};
}

void MorxChainBuilder::AppendTo(TableBytes& table, size_t glyphCount) const {
  const Size size = TotalSize(glyphCount);
  const size_t count = fSubtables.size();
  for (const uint32_t field :
       {defaultFlags, uint32_t(size.total), uint32_t(features.size() + 1), uint32_t(count)})
    Append4_BE(table, field);
  for (const MortFeatureEntry& entry : features) AppendFeatureEntry(table, entry);
  AppendFeatureEntry(table, kAllFeaturesOff);
  for (const Subtable& subtable : fSubtables) AppendData(table, subtable.data->bytes());
  for (size_t i = 0; i < count; ++i)
    Append4_BE(table, uint32_t(sizeof(BE32) * count + CoverageBitmap::SizeFor(glyphCount) * i));
  for (const Subtable& subtable : fSubtables) AppendData(table, subtable.bitmap.Bytes());
  table.resize(table.size() + size.padding);
}

TPLRef<PLData> MorxTableBuilder::CreateTableData(size_t glyphCount) const {
  uint64_t size = kMorxHeaderSize;
  for (const MorxChainBuilder& chain : fChains) size += chain.TotalSize(glyphCount).total;
  if (size >= UINT32_MAX) return nullptr;

  TableBytes table;
  table.reserve(size);
  Append2_BE(table, kMorxVersion);
  Append2_BE(table, 0);
  Append4_BE(table, uint32_t(fChains.size()));
  for (const MorxChainBuilder& chain : fChains) chain.AppendTo(table, glyphCount);
  return PLMake<PLData>(std::move(table));
}
