// The part of each glyph that should stand inside the margins: quotes and hyphens hang over them.
#include <bit>

#include "fonts/sized/GlyphBoxes.h"
#include "fonts/sized/TFont.h"
#include "shaping/otl/GPOS.h"
#include "vxt/TVXTOpbdTable.h"

namespace {

// The changes that lookups for single glyphs make, from the 'GPOS' features for the margins.
class MarginFeature {
 public:
  enum Value : uint16_t { kXPlacement = 0x1, kXAdvance = 0x4 };  // bits of a value record's format

  // The layout is kept by reference and must outlive this object. The coordinates must stay valid
  // too, for ValueIn passes them on with each varying field.
  MarginFeature(const OTL::GPOS& layout, uint32_t tag, OTL::ItemVariationStore::Coordinates coordinates)
      : fLayout(layout), fLookups(layout.GetLookups({{tag, 1}})), fCoordinates(coordinates) {}

  // In font units.
  double ChangeOf(uint16_t glyph, Value value) const {
    // Changes of several lookups add up, while within one lookup a single subtable decides.
    double change = 0;
    for (const OTL::PlannedLookup& planned : fLookups) {
      const OTL::LookupTable lookup = fLayout.LookupAt(planned.lookup);
      for (size_t i = 0; i < lookup.SubtableCount(); ++i) {
        const auto [table, type] = OTL::ResolveLookupSubtableWithIndex(lookup, i, OTL::kGPOSExtension);
        if (type != OTL::kSinglePositioning) continue;
        const uint32_t covered =
            OTL::Coverage(table.from(table.u16(2)), OTL::Coverage::Init::SearchOnly).Search(glyph);
        if (!covered) continue;
        change += ValueIn(table, covered - 1, value);
        // The first subtable that covers the glyph ends the lookup, even when its record lacks the
        // wanted field and adds 0.
        break;
      }
    }
    return change;
  }

 private:
  // One record for all glyphs, or one for each that is covered. Records have the fields whose bits are set.
  double ValueIn(TableView table, size_t index, Value value) const {
    enum { kOneForAll = 1, kOneForEach = 2 };
    const uint16_t form = table.u16(0), format = table.u16(4);
    if ((form != kOneForAll && form != kOneForEach) || !(format & value)) return 0;
    // Coverage may name more glyphs than there are records, and those further on get no change.
    if (form == kOneForEach && index >= table.u16(6)) return 0;
    const size_t recordSize = size_t(std::popcount(format)) * 2;
    const size_t record = form == kOneForAll ? 6 : 8 + index * recordSize;
    // A field's place follows from how many lower bits are set, at two bytes for each. With format
    // 0x5 the advance has one field before it, so in a table with one record for all it is at 6 +
    // 2 = 8.
    const auto fieldAt = [&](uint32_t bit) { return record + size_t(std::popcount(format & (bit - 1))) * 2; };
    // Device bits lie four above those of their values: 0x1 leads to 0x10 and 0x4 to 0x40.
    const uint32_t device = uint32_t(value) << 4;  // the field that tells how instances differ
    double result = table.i16(fieldAt(value));
    if (format & device && !fCoordinates.empty())
      result += fLayout.GlyphDefinitions().DeltaValue(table, table.u16(fieldAt(device)), fCoordinates);
    return result;
  }

  const OTL::GPOS& fLayout;
  const OTL::PlannedLookups fLookups;
  const OTL::ItemVariationStore::Coordinates fCoordinates;
};

}  // namespace

// Fills a box for each glyph and returns their union. The array needs room for count boxes, since
// they are written without a test for null.
DRRect TFont::GetOpticalBoundsForGlyphs(const uint16_t* glyphs, DRRect* boxes, long count, uint64_t) const {
  const StrikeMetrics& metrics = InitStrikeMetrics();
  // Stands in where a font says nothing of a glyph: as wide as its advance, and from the descent
  // below the baseline up to the ascent.
  const auto defaultBounds = [&](uint16_t glyph) {
    double advance = 0;
    GetUnsummedAdvancesForGlyphs(&glyph, &advance, AdvanceStride::Widths, 1, kQLFontOrientationDefault);
    return DRRect{{0, -metrics.descent}, {advance, metrics.ascent + metrics.descent}};
  };

  if (fBaseFont->HasOpticalBoundsInGPOS()) {
    size_t axisCount = 0;
    const int16_t* values = GetVariationValues(&axisCount);
    const OTL::GDEF gdef(fBaseFont->GetCommonTable(Tag("GDEF")));
    // The left and right features refer to this layout, so it is declared before them and outlives
    // them.
    const OTL::GPOS layout({}, fBaseFont->GetCommonTable(Tag("GPOS")), gdef, Tag("DFLT"), 0);
    const MarginFeature left(layout, Tag("lfbd"), {values, axisCount});
    const MarginFeature right(layout, Tag("rtbd"), {values, axisCount});
    for (long i = 0; i < count; ++i) {
      boxes[i] = defaultBounds(glyphs[i]);
      // A negative placement moves the left edge inwards. With an advance of 500, a left placement
      // of -50 and a right advance of -30 at scale 1, the box starts at 50 and is 500 - 50 - 30 =
      // 420 wide, so its right edge is at 470.
      const double moved = left.ChangeOf(glyphs[i], MarginFeature::kXPlacement) * metrics.scale.x;
      boxes[i].origin.x -= moved;
      boxes[i].size.width += moved + right.ChangeOf(glyphs[i], MarginFeature::kXAdvance) * metrics.scale.x;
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
