// Writes the lookup tables that TVXTLookupTable reads, for tables that the library makes itself.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/facereader/TableView.h"

// Collects 16-bit values for glyphs. All functions take a null handle.
using LKTHandle = struct LKTBuilder*;

// For the glyphs below the count. The default fills the gaps of a trimmed array.
LKTHandle NewLKTHandle(int64_t glyphCount, uint16_t defaultValue);
void DisposeLKTHandle(LKTHandle handle);

struct LKTDisposer {
  void operator()(LKTHandle handle) const { DisposeLKTHandle(handle); }
};
using LKTOwner = std::unique_ptr<LKTBuilder, LKTDisposer>;

// A later value replaces an earlier one. False when the font has no such glyphs: then none is added.
bool LKTAddRange(LKTHandle handle, uint16_t first, uint16_t last, uint16_t value);

constexpr uint32_t kLKTPresent = 0x10000;
uint32_t LKTGetValue(LKTHandle handle, uint16_t glyph);  // with kLKTPresent, or 0

struct LKTRange {
  uint16_t first;
  uint16_t last;
};
// The stretches of glyphs that have a value, ascending.
std::vector<LKTRange> FindTightRanges(LKTHandle handle, bool splitOnValueChange);

// In the smallest of the formats 2, 4 and 8.
TPLRef<PLData> LKTCreateLookupTable(LKTHandle handle);

template <class Record>
void AppendRecord(std::vector<std::byte>& bytes, const Record& record) {
  static_assert(alignof(Record) == 1);
  const auto* const first = reinterpret_cast<const std::byte*>(&record);
  bytes.insert(bytes.end(), first, first + sizeof(record));
}

inline void Append2_BE(std::vector<std::byte>& bytes, uint16_t value) {
  bytes.push_back(std::byte(value >> 8));
  bytes.push_back(std::byte(value & 0xFF));
}
