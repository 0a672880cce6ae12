// Ligature caret positions, from the 'lcar' table or the LigCaretList of 'GDEF'.
#include <quillet/QLFont.h>

#include <algorithm>

#include "faces/tables/GDEF.h"
#include "faces/tables/TLCARTable.h"
#include "fonts/TFont.h"

namespace {

// The number of ligatures and their offsets come right after this field, which is why the
// constructor below reads them at sizeof(header).
struct LigCaretListHeader {
  BE16 coverageOffset;
};
struct CaretValue {
  enum Format : uint16_t { kCoordinate = 1, kControlPoint = 2, kVaryingCoordinate = 3 };
  BE16 format;
  BEI16 value;  // in format 2 the number of a control point
};
// Two bytes longer than the other formats, so it is read as a record of its own.
struct VaryingCaretValue : CaretValue {
  BE16 deviceOffset;
};
static_assert(sizeof(CaretValue) == 4 && sizeof(VaryingCaretValue) == 6);

// The carets of one ligature in a 'GDEF' table.
struct LigatureGlyph {
  TableView table;
  Array<BE16> carets;  // offsets of their values

  // Any missing step leaves carets empty. Search counts from 1, hence the index less one, and the
  // second test catches a coverage that lists more glyphs than there are ligatures. Ligature
  // offsets count from the list, caret offsets from the ligature's own table.
  LigatureGlyph(TableView gdef, uint16_t glyph) {
    const uint16_t offset = gdef.header<OTL::GDEFHeader>().ligCaretListOffset;
    if (!offset) return;
    const TableView list = gdef.from(offset);
    const auto& header = list.header<LigCaretListHeader>();
    const OTL::Coverage coverage(list.from(header.coverageOffset), OTL::Coverage::Init::SearchOnly);
    const uint32_t covered = coverage.Search(glyph);
    const auto ligatures = OTL::CountedArray<BE16>(list, sizeof(header));
    if (!covered || covered > ligatures.size()) return;
    table = list.from(ligatures[covered - 1]);
    carets = OTL::CountedArray<BE16>(table);
  }
};

}  // namespace

// Returns how many carets there are, not how many were written: with three carets and a maximum of
// 2, two are stored and 3 comes back. Null positions just ask for the number.
long TFont::GetLigatureCaretPositionsForGlyph(uint16_t glyph, double* positions, long maximum) const {
  const DRAffineTransform matrix = GetScaledMatrix();
  const auto inPoints = [&](double x) { return x * matrix.a + matrix.tx; };
  if (!positions) maximum = 0;

  const auto lcarData = fBaseFont->CopyTable(Tag("lcar"));
  // A usable 'lcar' table settles the matter, even when it has no carets for this glyph; 'GDEF' is
  // then not consulted.
  if (const TLCARTable lcar(lcarData.get()); lcar) {
    const auto values = lcar.GetLigatureCaretPositions(glyph);
    const long written = std::min(long(values.size()), maximum);
    for (long i = 0; i < written; ++i) {
      const uint16_t value = values[size_t(i)];
      if (lcar.ValueFormat() == TLCARTable::Format::Distances) {
        // The values are stored unsigned but distances are signed: 0xFFF6 means -10.
        positions[i] = inPoints(int16_t(value));
      } else {
        // Here the value is the index of a point, whose x comes back already in points.
        GetControlPointPositions(glyph, &value, &positions[i], 1);
      }
    }
    return long(values.size());
  }

  const TableView gdefData = fBaseFont->GetCommonTable(Tag("GDEF"));
  const LigatureGlyph ligature(gdefData, glyph);
  const long written = std::min(long(ligature.carets.size()), maximum);
  // Variation data is only prepared when a caret will be written, so asking for the number skips
  // that work.
  const OTL::GDEF gdef(written > 0 ? gdefData : TableView());
  size_t axisCount = 0;
  const int16_t* coordinates = written > 0 ? GetVariationValues(&axisCount) : nullptr;
  for (long i = 0; i < written; ++i) {
    const TableView table = ligature.table.from(ligature.carets[size_t(i)]);
    const auto& caret = table.header<CaretValue>();
    // A negative number names no point. It matches none of the later formats either, so the
    // position is left alone.
    if (caret.format == CaretValue::kControlPoint && caret.value >= 0) {
      const auto point = uint16_t(caret.value);
      GetControlPointPositions(glyph, &point, &positions[i], 1);
    } else if (caret.format == CaretValue::kCoordinate) {
      positions[i] = inPoints(caret.value);
    } else if (const auto* const varying = table.record<VaryingCaretValue>();
               varying && caret.format == CaretValue::kVaryingCoordinate) {
      // The variation's delta is in font units and is added before scaling: 500 with a delta of 20
      // is converted as 520.
      positions[i] = inPoints(caret.value + gdef.Variations().ValueForDevice(table, varying->deviceOffset,
                                                                             {coordinates, axisCount}));
    }  // Nothing known: the caret stays where the caller has it.
  }
  return long(ligature.carets.size());
}

PLIndex QLFontGetLigatureCaretPositions(QLFontRef font, uint16_t glyph, double* positions, PLIndex maximum) {
  const TFont* own = FontWithFace(font);
  // Null positions are accepted only along with a maximum of 0.
  if (!own || (!positions && maximum != 0)) return 0;
  return own->GetLigatureCaretPositionsForGlyph(glyph, positions, maximum);
}
