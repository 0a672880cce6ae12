/*
 * Fills a glyph-to-glyph lookup table, from a GSUB subtable or from insertion inputs, and later
 * wraps it as subtable bytes. One of the two From methods must run before CreateSubtableData,
 * which gives null while there is no lookup table.
 */
#include "conversion/MorxSwashSubtableBuilder.h"

bool MorxSwashSubtableBuilder::FromLookupSubtable(ConversionLimits& limits, MorxSubtableOptions options,
                                                  OTL::LookupSubtable subtable, const GlyphList& ignored,
                                                  size_t alternate) {
  From(limits.GlyphCount(), options, MorxSubtable::Type::Noncontextual);
  // The filter refers to ignored without copying it, which is enough because it is used only
  // during this call.
  fLookupTable =
      CreateSingleSubstitutionLookupTable(limits, subtable, &fBitmap, AllGlyphsBut(ignored), alternate);
  return bool(fLookupTable);
}

void MorxSwashSubtableBuilder::FromInsertionInputs(size_t glyphCount, MorxSubtableOptions options,
                                                   const InsertionInputs& inputs) {
  From(glyphCount, options, MorxSubtable::Type::Noncontextual);
  GlyphTableBuilder table(glyphCount, &fBitmap);
  for (const InsertionInput& input : inputs) table.Add(input.glyph, input.replacement);
  fLookupTable = table.CreateLookupTable();
}

TPLRef<PLData> MorxSwashSubtableBuilder::CreateSubtableData() const {
  if (!fLookupTable) return nullptr;
  TableBytes bytes = CreateSubtableDataInternal(fLookupTable->bytes().size());
  AppendSubstitutes(bytes, fLookupTable);
  return PLMake<PLData>(std::move(bytes));
}
