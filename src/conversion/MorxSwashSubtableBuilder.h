// Writes a noncontextual subtable, 'morx' type 4.
#pragma once

#include "conversion/MorxInsertionSubtableBuilder.h"
#include "conversion/SingleSubstitutions.h"

class MorxSwashSubtableBuilder : public MorxSubtableBuilder {
 public:
  // From a single or an alternate substitution.
  bool FromLookupSubtable(ConversionLimits& limits, MorxSubtableOptions options, OTL::LookupSubtable subtable,
                          const GlyphList& ignored, size_t alternate);
  // The second half of a multiple substitution: it replaces the glyphs that others were inserted before.
  void FromInsertionInputs(size_t glyphCount, MorxSubtableOptions options, const InsertionInputs& inputs);

  const PLData* LookupTable() const { return fLookupTable; }
  TPLRef<PLData> CreateSubtableData() const;

 private:
  TPLRef<PLData> fLookupTable;
};
