// What the subtable for Arabic joining has to know of a font's GSUB table.
#pragma once

#include "conversion/LigInput.h"
#include "conversion/MorxInsertionSubtableBuilder.h"
#include "faces/tables/LayoutTables.h"

// The subtable knows glyphs, not characters. So joining types have to follow the letters through the lookups
// that come before it.
struct ArabicLookups {
  LigInputs prevLigatures;   // single substitutions too
  GlyphList expandedGlyphs;  // replaced by several glyphs
  // In the order in which they apply. There may be none for isolated forms.
  std::vector<OTL::LookupSubtable> initLookups, mediLookups, finaLookups, isolLookups;
};

void AddPrevLigaturesFromLigInputs(ArabicLookups& lookups, const LigInputs& inputs);
void AddPrevLigaturesFromSingleSubstitutionLookupTable(ArabicLookups& lookups, const PLData* table);
void AddPrevLigaturesFromInsertionInputs(ArabicLookups& lookups, const InsertionInputs& inputs);
