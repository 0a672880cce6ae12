// Optical bounds of glyphs, for optical margin alignment: how far the font lets them hang over
// the margins. Hanging punctuation is in layout/geometry/.
#include "faces/tables/TVXTOpbdTable.h"
#include "fonts/GlyphBoxes.h"
#include "fonts/TFont.h"
#include "positioning/TVXTControlPointAccess.h"
#include "shaping/TLayoutTables.h"

namespace {

// Puts the optical edges of an 'opbd' table in place of those of a glyph's default bounds.
class OpticalEdges {
 public:
  explicit OpticalEdges(const TFont& font)
      : fFont(font), fData(font.GetBaseFont()->CopyTable(Tag("opbd"))), fTable(fData.get()) {
    // Without an 'opbd' table the scale and the control points stay unset.
    if (!fData) return;
    if (!fTable.IsValid()) font.GetBaseFont()->InvalidateTable(Tag("opbd"));
    // Control points are set up just for the format that names them, so whether fPoints holds a
    // value also tells BoundsForGlyph which lookup to use.
    if (fTable.ValueFormat() == TVXTOpbdTable::Format::ControlPoints) fPoints.emplace(*font.GetBaseFont());
    fScale = DRPointApplyAffineTransform({1, 1}, font.GetScaledMatrix());
  }

  DRRect BoundsForGlyph(uint16_t glyph, DRRect box) const {
    // A glyph that the table does not list keeps its default box.
    const auto* const sides = fTable.GetSideValues(glyph);
    if (!sides) return box;
    return fPoints ? LookupByControlPoint(glyph, *sides, box) : LookupByDistance(*sides, box);
  }

 private:
  DRRect LookupByDistance(const TVXTOpbdTable::SideValues& sides, DRRect box) const {
    // Distances are applied to the horizontal edges alone, so vertical text keeps its box.
    if (fFont.IsVertical()) return box;
    box.origin.x -= sides.left * fScale.x;
    // The width takes up the move of the origin, which leaves the right edge moved by -right. With
    // left 50, right -30 and a scale of 0.01, a box at 0 with width 6 starts at -0.5 and is 6.8
    // wide, so it ends at 6.3.
    box.size.width += (sides.left - sides.right) * fScale.x;
    return box;
  }

  DRRect LookupByControlPoint(uint16_t glyph, const TVXTOpbdTable::SideValues& sides, DRRect box) const {
    const auto edge = [&](int16_t point, double DRPoint::*axis, double otherwise) {
      // The marker must be caught before the cast to unsigned, which would make it an ordinary
      // point number. That edge then stays where the default box has it.
      if (point == TVXTOpbdTable::kNoControlPoint) return otherwise;
      return fPoints->GetControlPointCoordinates(glyph, uint16_t(point)).*axis * fScale.*axis;
    };
    const double left = edge(sides.left, &DRPoint::x, box.origin.x);
    const double right = edge(sides.right, &DRPoint::x, box.origin.x + box.size.width);
    const double bottom = edge(sides.bottom, &DRPoint::y, box.origin.y);
    const double top = edge(sides.top, &DRPoint::y, box.origin.y + box.size.height);
    // The edges are absolute positions, so the size is worked out from them at the end.
    return {{left, bottom}, {right - left, top - bottom}};
  }

  const TFont& fFont;
  const TPLRef<PLData> fData;
  const TVXTOpbdTable fTable;
  std::optional<TVXTControlPointAccess> fPoints;
  DRPoint fScale;
};

}  // namespace

// Fills boxes, which must have room for count entries, and returns their union. Values from 'GPOS'
// go before those from 'opbd'; the two are not mixed.
DRRect TFont::GetOpticalBoundsForGlyphs(const uint16_t* glyphs, DRRect* boxes, long count, uint64_t) const {
  const StrikeMetrics& metrics = InitStrikeMetrics();
  // As high as the font's ascent and descent and as wide as the advance, not the box of the
  // outline.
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
      // Adding the left change back keeps the right edge apart from it. With a placement and an
      // advance of -40 at a scale of 0.01, a box at 0 with width 6 starts at 0.4 and is 5.2 wide,
      // so it ends at 5.6.
      boxes[i].size.width += moved + changeOf(right, glyphs[i]).xAdvance * metrics.scale.x;
    }
  } else {
    const OpticalEdges edges(*this);
    for (long i = 0; i < count; ++i) boxes[i] = edges.BoundsForGlyph(glyphs[i], defaultBounds(glyphs[i]));
  }
  return UnionOfBoxes(boxes, count);
}
