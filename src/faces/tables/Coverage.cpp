/*
 * Looks up glyphs in a Coverage table without copying its records. The constructor keeps a pointer
 * to those that fit and notes their kind, which decides how Search reads them; an unknown format
 * covers nothing. Both searches answer the index plus 1, so that 0 can mean not covered.
 */
#include "faces/tables/Coverage.h"

#include <algorithm>

namespace OTL {
namespace {

struct CoverageHeader {
  BE16 format;
  BE16 count;
};
static_assert(sizeof(CoverageHeader) == 4);

constexpr uint16_t kShortGlyphList = 5;
constexpr uint16_t kShortRangeList = 8;

}  // namespace

Coverage::Coverage(TableView table, Init init) {
  const auto& [format, count] = table.header<CoverageHeader>();
  switch (format) {
    case 1: {
      const auto glyphs = table.arrayThatFits<BE16>(sizeof(CoverageHeader), count);
      fRecords = glyphs.begin();
      fCount = uint16_t(glyphs.size());
      fKind = Kind::Glyphs;
      // Judged by the count in the header, even if fewer records fit: 4 glyphs are compared one by
      // one, 5 are searched as a sorted list.
      fIsShort = count < kShortGlyphList;
      break;
    }
    case 2: {
      const auto ranges = table.arrayThatFits<GlyphRangeRecord>(sizeof(CoverageHeader), count);
      fRecords = ranges.begin();
      fCount = uint16_t(ranges.size());
      fKind = Kind::Ranges;
      fIsShort = count < kShortRangeList;
      break;
    }
    default:
      return;
  }
  if (init == Init::All) InitFilters();
}

void Coverage::InitFilters() {
  Iterate([&](uint16_t first, uint16_t last, uint16_t) {
    // A reversed range covers no glyph in SearchRanges either, so the filters lose nothing without
    // it. The walk goes on behind it.
    if (first > last) return true;
    fFilters.AddRange(first, last);
    return true;
  });
}

uint32_t Coverage::SearchGlyphs(uint16_t glyph) const {
  const auto glyphs = Glyphs();
  if (fIsShort) {
    const BE16* found = std::find(glyphs.begin(), glyphs.end(), glyph);
    return found == glyphs.end() ? 0 : uint32_t(found - glyphs.begin()) + 1;
  }
  if (glyphs.empty()) return 0;
  // The record found may be for a lower glyph, hence the comparison below.
  const BE16& found = LastRecordUpTo(glyphs.begin(), glyphs.size(), glyph);
  return found == glyph ? uint32_t(&found - glyphs.begin()) + 1 : 0;
}

uint32_t Coverage::SearchRanges(uint16_t glyph) const {
  const auto indexIn = [glyph](const GlyphRangeRecord& range) {
    // For a range from 10 to 20 with value 5, glyph 12 gives 5 + 2 + 1 = 8. The sum is taken in 32
    // bits, so it can't wrap to 0.
    return glyph >= range.first && glyph <= range.last ? uint32_t(range.value) + (glyph - range.first) + 1
                                                       : 0;
  };
  const auto ranges = Ranges();
  if (fIsShort) {
    for (const GlyphRangeRecord& range : ranges) {
      if (const uint32_t index = indexIn(range)) return index;
    }
    return 0;
  }
  return ranges.empty() ? 0 : indexIn(LastRecordUpTo(ranges.begin(), ranges.size(), glyph));
}

}  // namespace OTL
