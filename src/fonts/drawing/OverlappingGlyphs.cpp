/*
 * Cuts a glyph sequence into ranges whose neighbours the font's merge table ties together, and
 * says of each whether it is to be merged. Without a table, or with a single class, all glyphs are
 * one range. The exported function checks its arguments, reduces direction to its sign and hands
 * the ranges to the visitor in glyph order.
 */
#include "fonts/drawing/OverlappingGlyphs.h"

#include <quillet/QLFontDrawing.h>

#include "faces/ParsedTables.h"

namespace {

enum MergeFlags : uint8_t { kMerge = 0x1, kSecondIsSubordinate = 0x4 };

class MergeRules {
 public:
  MergeRules(const OTL::MergeTable& table, int direction) : fTable(table), fShift(direction < 0 ? 4 : 0) {}

  uint16_t ClassOf(uint16_t glyph) const { return fTable.MergeClassForGlyph(glyph); }
  // What becomes of two neighbours; 0 keeps them apart.
  uint8_t FlagsFor(uint16_t firstClass, uint16_t secondClass) const {
    // Not zero, so the two stay in one range, yet 0x22 contains neither 0x1 nor 0x4: equal classes
    // without an entry don't ask for merging.
    constexpr uint8_t kSameClass = 0x22;
    if (firstClass >= fTable.ClassCount() || secondClass >= fTable.ClassCount()) return 0;
    const uint8_t entry = fTable.MergeEntry(firstClass, secondClass);
    // For direction -1 the upper four bits count: 0x50 becomes 0x5, a merge with the second
    // subordinate.
    return firstClass == secondClass && entry == 0 ? kSameClass : uint8_t(entry >> fShift);
  }

 private:
  const OTL::MergeTable& fTable;
  int fShift;  // a byte has the flags for both directions
};

}  // namespace

OverlapRanges OverlappingGlyphs(const TBaseFont& face, const uint16_t* glyphs, PLIndex count, int direction) {
  const OTL::MergeTable* const table = GetMergeTable(face);
  if (!table)
    return {{{0, count}, face.SupportsConnectedLanguage() && face.GetFormat() != kQLFontFormatBitmap}};
  if (count < 2) return {{{0, count}, false}};
  const MergeRules rules(*table, direction);
  if (table->ClassCount() == 1) return {{{0, count}, bool(rules.FlagsFor(0, 0) & kMerge)}};

  OverlapRanges ranges;
  OverlapRange range{{0, 1}, false};
  uint16_t previous = rules.ClassOf(glyphs[0]);
  for (PLIndex i = 1; i < count; ++i) {
    const uint16_t current = rules.ClassOf(glyphs[i]);
    const uint8_t flags = rules.FlagsFor(previous, current);
    if (flags) {
      ++range.glyphs.length;
      // One merging pair marks the whole range.
      range.isMerged |= flags & kMerge;
    } else {
      ranges.push_back(range);
      range = {{i, 1}, false};
    }
    // When B is subordinate to A, a following C is judged against A, not B.
    if (!(flags & kSecondIsSubordinate)) previous = current;
  }
  ranges.push_back(range);
  return ranges;
}

void QLFontEnumerateOverlappingGlyphs(QLFontRef font, const uint16_t* glyphs, PLIndex count,
                                      PLIndex direction, uint64_t,
                                      const std::function<void(PLRange glyphs, bool isMerged)>& visit) {
  const TFont* const own = FontWithFace(font);
  if (!own || !glyphs || count <= 0 || direction == 0 || !visit) return;
  for (const auto& [range, isMerged] :
       OverlappingGlyphs(*own->GetBaseFont(), glyphs, count, direction < 0 ? -1 : 1))
    visit(range, isMerged);
}
