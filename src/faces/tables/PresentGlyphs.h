// The glyphs that some text has, for passing over lookups quickly.
#pragma once

#include "faces/tables/GlyphSet.h"

namespace OTL {

// Making the set and asking it take as long as it has glyphs, however many the font has: a word of bits is
// cleared when it gets its first glyph, and two levels of bits above tell which words are in use.
class PresentGlyphs {
 public:
  PresentGlyphs() {}  // leaves the words as they are
  PresentGlyphs(const PresentGlyphs&) = delete;
  PresentGlyphs& operator=(const PresentGlyphs&) = delete;

  bool Has(uint16_t glyph) const { return HasGlyph(fUsedWords, glyph / 64u) && HasGlyph(fWords, glyph); }
  void Add(uint16_t glyph) {
    const unsigned word = glyph / 64u;
    if (!HasGlyph(fUsedWords, word)) [[unlikely]] {
      fWords[word] = 0;
      fUsedWords[word / 64] |= uint64_t(1) << word % 64;
      fUsedGroups |= 1u << word / 64;
    }
    fWords[word] |= uint64_t(1) << glyph % 64;
  }
  void Add(std::span<const uint16_t> glyphs) {
    for (const uint16_t glyph : glyphs) Add(glyph);
  }

  bool SharesAny(GlyphSet::View others) const {
    for (uint32_t groups = fUsedGroups; groups; groups &= groups - 1) {
      const auto group = size_t(std::countr_zero(groups));
      for (uint64_t words = fUsedWords[group]; words; words &= words - 1) {
        const size_t word = group * 64 + size_t(std::countr_zero(words)), other = word - others.first / 64;
        if (other < others.bits.size() && others.bits[other] & fWords[word]) return true;
      }
    }
    return false;
  }

 private:
  uint32_t fUsedGroups = 0;
  std::array<uint64_t, 16> fUsedWords{};
  AllGlyphBits fWords;
};

}  // namespace OTL
