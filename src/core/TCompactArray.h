// 256 values in which equal stretches are stored once.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "core/TInlineVector.h"

// Value i is data[offset[i / 8] + i % 8]: runs of equal values and repeated blocks cost a byte a block.
template <class T, size_t InlineCapacity = 30>
class TCompactArray {
 public:
  static constexpr size_t kCount = 256;

  void assign(std::span<const uint32_t, kCount> values) {  // cut to the width of T
    fData.clear();
    for (size_t block = 0; block < kBlocks; ++block) {
      Block wanted;
      for (size_t i = 0; i < kBlockSize; ++i) wanted[i] = T(values[block * kBlockSize + i]);
      fOffsets[block] = uint8_t(place(wanted));
    }
  }

  T operator[](size_t index) const { return fData[fOffsets[index / kBlockSize] + index % kBlockSize]; }
  size_t storedCount() const { return fData.size(); }

 private:
  static constexpr size_t kBlockSize = 8;
  static constexpr size_t kBlocks = kCount / kBlockSize;
  using Block = std::array<T, kBlockSize>;

  // Where the data holds the block, after adding what is missing of it.
  size_t place(const Block& block) {
    const auto found = std::search(fData.begin(), fData.end(), block.begin(), block.end());
    if (found != fData.end()) return size_t(found - fData.begin());
    size_t overlap = std::min(fData.size(), kBlockSize - 1);
    while (!std::equal(fData.end() - overlap, fData.end(), block.begin())) --overlap;
    const size_t offset = fData.size() - overlap;
    reserve(offset + kBlockSize);
    fData.append(block.begin() + overlap, block.end());
    return offset;
  }

  // Pages of one script fill some 50 to 90 values; doubling would waste memory in every font.
  void reserve(size_t count) {
    if (count <= fData.capacity()) return;
    for (const size_t step : {size_t(56), size_t(68), size_t(88), kCount}) {
      if (count <= step) return fData.reserve(step);
    }
  }

  std::array<uint8_t, kBlocks> fOffsets{};
  TInlineVector<T, InlineCapacity> fData;
};
