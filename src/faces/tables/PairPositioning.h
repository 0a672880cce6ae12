// GPOS lookup type 2, pair adjustment (kerning), formats 1 and 2.
#pragma once

#include <array>
#include <atomic>
#include <optional>

#include "faces/tables/ValueRecord.h"

namespace OTL {

struct GlyphPair {
  ValueRecord first, second;
};
// What a subtable says of two glyphs that follow each other. The index is that of the first one's coverage,
// from 0 on.
std::optional<GlyphPair> FindPair(TableView subtable, size_t coverageIndex, uint16_t first, uint16_t second);

// A cache of the advance adjustments of recent glyph pairs. Each font has its own, since instances differ. An
// entry is one word, so that threads need no lock: it holds the pair and the change, and its place tells the
// lookup.
class PairAdjustments {
 public:
  std::optional<float> Find(uint16_t lookup, uint16_t first, uint16_t second) const {
    const uint32_t key = KeyOf(first, second);
    const uint64_t entry = fEntries[IndexOf(lookup, key)].load(std::memory_order_relaxed);
    if (uint32_t(entry) != key || lookup >= kCount) return {};
    return std::bit_cast<float>(uint32_t(entry >> 32));
  }
  void Set(uint16_t lookup, uint16_t first, uint16_t second, float change) {
    if (lookup >= kCount) return;
    const uint32_t key = KeyOf(first, second);
    fEntries[IndexOf(lookup, key)].store(uint64_t(std::bit_cast<uint32_t>(change)) << 32 | key,
                                         std::memory_order_relaxed);
  }

 private:
  static constexpr int kIndexBits = 11;
  static constexpr size_t kCount = 1 << kIndexBits;

  // An empty entry is that of two deleted glyphs, which nobody asks for.
  static uint32_t KeyOf(uint16_t first, uint16_t second) { return ~(uint32_t(first) << 16 | second); }
  static size_t IndexOf(uint16_t lookup, uint32_t key) {
    return ((key * 0x9E3779B1u >> (32 - kIndexBits)) + lookup) % kCount;
  }

  std::array<std::atomic<uint64_t>, kCount> fEntries;
};

}  // namespace OTL
