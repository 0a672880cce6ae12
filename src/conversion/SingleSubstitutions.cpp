/*
 * Turns one GSUB subtable into a glyph-to-glyph table by visiting the covered glyphs and adding
 * the substitutes of those that pass the filter. The second function makes a lookup table from the
 * handle that the first one returns.
 */
#include "conversion/SingleSubstitutions.h"

#include "faces/tables/SubstitutionSubtable.h"

LKTOwner CreateSingleSubstitutionLKTHandle(ConversionLimits& limits, OTL::LookupSubtable subtable,
                                           CoverageBitmap* bitmap, const GlyphFilter& filter,
                                           size_t alternate) {
  const OTL::SubstitutionSubtable source(subtable.table);
  const bool hasAlternates = subtable.type == OTL::kAlternateSubstitution;
  // ListAt looks up an offset by coverage index, so an alternate substitution must have its whole
  // array of values.
  if (hasAlternates ? !source.HoldsValues() : subtable.type != OTL::kSingleSubstitution) return nullptr;

  GlyphTableBuilder table(limits.GlyphCount(), bitmap);
  const bool isSound = limits.ForEachCoveredGlyph(source.Coverage(), [&](uint16_t glyph, size_t index) {
    if (!filter(glyph)) return true;
    if (hasAlternates) {
      const auto alternates = source.ListAt(index);
      // A glyph with too few alternates stays unmapped and the walk goes on: alternate 2 needs
      // three records. A missing list ends the walk.
      if (alternate < alternates.records.size()) table.Add(glyph, alternates.records[alternate]);
      return bool(alternates);
    }
    if (const auto substitute = source.SubstituteFor(glyph, index)) table.Add(glyph, *substitute);
    return true;
  });
  return isSound ? table.Take() : nullptr;
}

TPLRef<PLData> CreateSingleSubstitutionLookupTable(ConversionLimits& limits, OTL::LookupSubtable subtable,
                                                   CoverageBitmap* bitmap, const GlyphFilter& filter,
                                                   size_t alternate) {
  return LKTCreateLookupTable(
      CreateSingleSubstitutionLKTHandle(limits, subtable, bitmap, filter, alternate).get());
}
