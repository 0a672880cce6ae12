// Ligature caret positions, from the 'lcar' table or the LigCaretList of 'GDEF'.
#include <quillet/QLFont.h>

#include <algorithm>

#include "faces/tables/GDEF.h"
#include "faces/tables/LayoutFields.h"
#include "faces/tables/TLCARTable.h"
#include "fonts/TFont.h"

namespace {

constexpr size_t kLigCaretListOffset = 8;
struct LigCaretListField {
  static constexpr size_t kCoverageOffset = 0, kLigGlyphCount = 2;
};
struct CaretValueField {
  static constexpr size_t kCoordinate = 2, kPointIndex = 2, kDeviceOffset = 4, kSize = 4, kSizeOfFormat3 = 6;
};

// The carets of one ligature in a 'GDEF' table.
struct LigatureGlyph {
  TableView table;
  Array<BE16> carets;  // offsets of their values

  LigatureGlyph(TableView gdef, uint16_t glyph) {
    const uint16_t offset = gdef.u16(kLigCaretListOffset);
    if (!offset) return;
    const TableView list = gdef.from(offset);
    const uint32_t covered =
        OTL::Coverage(OTL::TableAt(list, LigCaretListField::kCoverageOffset), OTL::Coverage::Init::SearchOnly)
            .Search(glyph);
    const auto ligatures = OTL::CountedArray<BE16>(list, LigCaretListField::kLigGlyphCount);
    if (!covered || covered > ligatures.size()) return;
    table = list.from(ligatures[covered - 1]);
    carets = OTL::CountedArray<BE16>(table, OTL::ListField::kCount);
  }
};

enum CaretValueFormat : uint16_t { kCoordinate = 1, kControlPoint = 2, kVaryingCoordinate = 3 };

}  // namespace

long TFont::GetLigatureCaretPositionsForGlyph(uint16_t glyph, double* positions, long maximum) const {
  const DRAffineTransform matrix = GetScaledMatrix();
  const auto inPoints = [&](double x) { return x * matrix.a + matrix.tx; };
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
  const OTL::GDEF gdef(written > 0 ? gdefData : TableView());
  size_t axisCount = 0;
  const int16_t* coordinates = written > 0 ? GetVariationValues(&axisCount) : nullptr;
  for (long i = 0; i < written; ++i) {
    const TableView value = ligature.table.from(ligature.carets[size_t(i)]);
    using Field = CaretValueField;
    const uint16_t format = OTL::FormatOf(value);
    if (format == kControlPoint && value.holds(0, Field::kSize) && value.i16(Field::kPointIndex) >= 0) {
      const uint16_t point = value.u16(Field::kPointIndex);
      GetControlPointPositions(glyph, &point, &positions[i], 1);
    } else if (format == kCoordinate && value.holds(0, Field::kSize)) {
      positions[i] = inPoints(value.i16(Field::kCoordinate));
    } else if (format == kVaryingCoordinate && value.holds(0, Field::kSizeOfFormat3)) {
      positions[i] =
          inPoints(value.i16(Field::kCoordinate) +
                   gdef.DeltaValue(value, value.u16(Field::kDeviceOffset), {coordinates, axisCount}));
    }  // Nothing known: the caret stays where the caller has it.
  }
  return long(ligature.carets.size());
}

PLIndex QLFontGetLigatureCaretPositions(QLFontRef font, uint16_t glyph, double* positions, PLIndex maximum) {
  const TFont* own = FontWithFace(font);
  if (!own || (!positions && maximum != 0)) return 0;
  return own->GetLigatureCaretPositionsForGlyph(glyph, positions, maximum);
}
