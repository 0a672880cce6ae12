// Bloom filters over a set of glyphs, which tell quickly what the set does not have.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct IdentityHashFilter {
  static constexpr uint64_t BitOf(uint16_t glyph) { return uint64_t(1) << (glyph & 63); }
};
struct MultiplicativeHashFilter {
  static constexpr uint64_t BitOf(uint16_t glyph) { return uint64_t(1) << ((glyph * 0x9E3779B1u) >> 26); }
};

// One word for each hash. Sets that share no bit in one of the words share no glyph.
template <class... Hashes>
class HashFilterCombiner {
 public:
  void Add(uint16_t glyph) { *this |= HashFilterCombiner({Hashes::BitOf(glyph)...}); }
  void AddRange(uint16_t first, uint16_t last) {
    size_t i = 0;
    (AddRange<Hashes>(fWords[i++], first, last), ...);
  }
  HashFilterCombiner& operator|=(const HashFilterCombiner& other) {
    for (size_t i = 0; i < fWords.size(); ++i) fWords[i] |= other.fWords[i];
    return *this;
  }

  bool MayHave(uint16_t glyph) const { return MayShare(HashFilterCombiner({Hashes::BitOf(glyph)...})); }
  bool MayShare(const HashFilterCombiner& other) const {
    for (size_t i = 0; i < fWords.size(); ++i) {
      if (!(fWords[i] & other.fWords[i])) return false;
    }
    return true;
  }

  constexpr HashFilterCombiner() = default;
  constexpr explicit HashFilterCombiner(const std::array<uint64_t, sizeof...(Hashes)>& words)
      : fWords(words) {}
  friend bool operator==(const HashFilterCombiner&, const HashFilterCombiner&) = default;

 private:
  template <class Hash>
  static void AddRange(uint64_t& word, uint32_t first, uint32_t last) {
    for (uint32_t glyph = first; glyph <= last && ~word; ++glyph) word |= Hash::BitOf(uint16_t(glyph));
  }

  std::array<uint64_t, sizeof...(Hashes)> fWords{};
};

using GlyphFilters = HashFilterCombiner<IdentityHashFilter, MultiplicativeHashFilter>;
