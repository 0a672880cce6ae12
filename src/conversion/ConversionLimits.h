// What one conversion stays within: the font's glyphs, and a bound on its work.
#pragma once

#include <algorithm>
#include <vector>

#include "faces/tables/Coverage.h"

using GlyphList = std::vector<uint16_t>;
using GlyphSets = std::vector<GlyphList>;

// The glyphs that a lookup skips because of its flags ascend, as do those of a context.
inline bool Contains(const GlyphList& ascending, uint16_t glyph) {
  return std::ranges::binary_search(ascending, glyph);
}

// A few bytes of GSUB can name a wide range of glyphs, or the same lookup, again and again, and a state array
// grows with the product of its states and classes. So the conversion counts its steps and gives up in time.
class ConversionLimits {
 public:
  static constexpr size_t kStepsPerRecord = 16;  // of anything that is allocated, or sorted into a tree

  explicit ConversionLimits(size_t glyphCount) : fGlyphCount(glyphCount) {}

  size_t GlyphCount() const { return fGlyphCount; }

  // A step is about a glyph read or a byte written. False from the first call that asks for too many.
  bool Spend(uint64_t steps) {
    fSpent += steps;
    return fSpent <= kMostSteps;
  }

  // Calls visit(glyph, coverage index) until it answers false. A Coverage table of an unknown format covers
  // nothing.
  template <class Visit>
  bool ForEachCoveredGlyph(TableView coverage, const Visit& visit) {
    bool goesOn = true;
    OTL::Coverage(coverage, OTL::Coverage::Init::SearchOnly)
        .Iterate([&](size_t first, size_t last, size_t index) {
          goesOn = Spend(1);
          for (size_t glyph = first; goesOn && glyph <= last; ++glyph)
            goesOn = Spend(1) && visit(uint16_t(glyph), index++);
          return goesOn;
        });
    return goesOn;
  }

 private:
  static constexpr uint64_t kMostSteps = 1 << 25;

  const size_t fGlyphCount;
  uint64_t fSpent = 0;
};
