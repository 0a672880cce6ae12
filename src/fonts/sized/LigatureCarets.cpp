// Ligature caret positions, from the 'lcar' table or the LigCaretList of 'GDEF'.
#include <quillet/QLFont.h>

#include <algorithm>

#include "fonts/sized/TFont.h"
#include "fonts/tables/GDEF.h"
#include "fonts/tables/TLCARTable.h"

namespace {

// The carets of one ligature in a 'GDEF' table.
struct LigatureGlyph {
  TableView table;
  Array<BE16> carets;  // offsets of their values

  // Both fields stay empty when there is no caret list, the glyph isn't covered or its index lies
  // past the ligature offsets. The caller then sees a caret count of zero.
  LigatureGlyph(TableView gdef, uint16_t glyph) {
    const uint16_t offset = gdef.u16(8);
    if (!offset) return;
    const TableView list = gdef.from(offset);
    const uint32_t covered =
        OTL::Coverage(list.from(list.u16(0)), OTL::Coverage::Init::SearchOnly).Search(glyph);
    const auto ligatures = list.array<BE16>(4, list.u16(2));
    // Search counts from 1 and gives 0 for a glyph that isn't covered, so index 1 belongs to the
    // first ligature offset.
    if (!covered || covered > ligatures.size()) return;
    table = list.from(ligatures[covered - 1]);
    carets = table.array<BE16>(2, table.u16(0));
  }
};

enum CaretValueFormat : uint16_t { kCoordinate = 1, kControlPoint = 2, kVaryingCoordinate = 3 };

}  // namespace

// Returns how many carets the font has, not how many were written. With three carets and a maximum
// of 2, two positions are filled and the result is 3, so a caller can ask for the count first and
// then make room.
long TFont::GetLigatureCaretPositionsForGlyph(uint16_t glyph, double* positions, long maximum) const {
  const DRAffineTransform matrix = GetScaledMatrix();
  const auto inPoints = [&](double x) { return x * matrix.a + matrix.tx; };
  // A count of zero keeps the loops below from writing through the null pointer.
  if (!positions) maximum = 0;

  const auto lcarData = fBaseFont->CopyTable(Tag("lcar"));
  if (const TLCARTable lcar(lcarData.get()); lcar) {
    const auto values = lcar.GetLigatureCaretPositions(glyph);
    const long written = std::min(long(values.size()), maximum);
    for (long i = 0; i < written; ++i) {
      const uint16_t value = values[size_t(i)];
      if (lcar.ValueFormat() == TLCARTable::Format::Distances) {
        positions[i] = inPoints(int16_t(value));
      } else {
        GetControlPointPositions(glyph, &value, &positions[i], 1);
      }
    }
    return long(values.size());
  }

  const TableView gdefData = fBaseFont->GetCommonTable(Tag("GDEF"));
  const LigatureGlyph ligature(gdefData, glyph);
  const long written = std::min(long(ligature.carets.size()), maximum);
  // Variation data is looked up just for calls that write something, so asking for the count does
  // not pay for it.
  const OTL::GDEF gdef(written > 0 ? gdefData : TableView());
  size_t axisCount = 0;
  const int16_t* coordinates = written > 0 ? GetVariationValues(&axisCount) : nullptr;
  for (long i = 0; i < written; ++i) {
    const TableView value = ligature.table.from(ligature.carets[size_t(i)]);
    const uint16_t format = value.u16(0);
    // The sign test refuses point numbers from 0x8000 on. Such a caret is left untouched but still
    // counts in the result.
    if (format == kControlPoint && value.holds(0, 4) && value.i16(2) >= 0) {
      const uint16_t point = value.u16(2);
      GetControlPointPositions(glyph, &point, &positions[i], 1);
    } else if (format == kCoordinate && value.holds(0, 4)) {
      positions[i] = inPoints(value.i16(2));
    } else if (format == kVaryingCoordinate && value.holds(0, 6)) {
      // The offset in the third field starts at this caret value, not at the ligature's table,
      // hence the view that is passed along.
      positions[i] = inPoints(value.i16(2) + gdef.DeltaValue(value, value.u16(4), {coordinates, axisCount}));
    }  // Nothing known: the caret stays where the caller has it.
  }
  return long(ligature.carets.size());
}

// A null array is accepted with a maximum of 0, which asks for the count. With another maximum the
// result is 0, as it is for a font without a TFont.
PLIndex QLFontGetLigatureCaretPositions(QLFontRef font, uint16_t glyph, double* positions, PLIndex maximum) {
  const TFont* own = FontWithFace(font);
  if (!own || (!positions && maximum != 0)) return 0;
  return own->GetLigatureCaretPositionsForGlyph(glyph, positions, maximum);
}
