// The part of each glyph that should stand inside the margins: quotes and hyphens hang over them.
#include "fonts/sized/GlyphBoxes.h"
#include "fonts/sized/TFont.h"
#include "fonts/tables/TVXTOpbdTable.h"
#include "shaping/TLayoutTables.h"

DRRect TFont::GetOpticalBoundsForGlyphs(const uint16_t* glyphs, DRRect* boxes, long count, uint64_t) const {
  const StrikeMetrics& metrics = InitStrikeMetrics();
  const auto defaultBounds = [&](uint16_t glyph) {
    double advance = 0;
    GetUnsummedAdvancesForGlyphs(&glyph, &advance, AdvanceStride::Widths, 1, kQLFontOrientationDefault);
    return DRRect{{0, -metrics.descent}, {advance, metrics.ascent + metrics.descent}};
  };

  if (fBaseFont->HasOpticalBoundsInGPOS()) {
    size_t axisCount = 0;
    const int16_t* const values = GetVariationValues(&axisCount);
    const OTL::GPOS& layout = TLayoutTables::Of(*this).GPOSFor(Tag("DFLT"), 0);
    const OTL::PlannedLookups left = layout.GetLookups({{Tag("lfbd"), 1}});
    const OTL::PlannedLookups right = layout.GetLookups({{Tag("rtbd"), 1}});
    const auto changeOf = [&](const OTL::PlannedLookups& lookups, uint16_t glyph) {
      return layout.GetSinglePosAdjustments(lookups, glyph, {values, axisCount});
    };
    for (long i = 0; i < count; ++i) {
      boxes[i] = defaultBounds(glyphs[i]);
      const double moved = changeOf(left, glyphs[i]).xPlacement * metrics.scale.x;
      boxes[i].origin.x -= moved;
      boxes[i].size.width += moved + changeOf(right, glyphs[i]).xAdvance * metrics.scale.x;
    }
  } else {
    const TVXTOpbdTable opbd(*this);
    for (long i = 0; i < count; ++i) {
      const auto bounds = opbd.BoundsForGlyph(glyphs[i]);
      boxes[i] = bounds ? *bounds : defaultBounds(glyphs[i]);
    }
  }
  return UnionOfBoxes(boxes, count);
}
