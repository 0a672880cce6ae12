// GSUB lookup types 1 and 3 as lookup tables from glyphs to glyphs.
#pragma once

#include "conversion/MorxSubtableBuilder.h"
#include "faces/tables/LayoutTables.h"

using GlyphFilter = std::function<bool(uint16_t glyph)>;

// The list must outlive the filter.
inline GlyphFilter AllGlyphsBut(const GlyphList& ignored) {
  return [&ignored](uint16_t glyph) { return !Contains(ignored, glyph); };
}

// Of the glyphs that pass the filter, which are marked in the bitmap if there is one. A damaged single
// substitution maps nothing; a damaged alternate substitution and any other lookup type give null.
LKTOwner CreateSingleSubstitutionLKTHandle(ConversionLimits& limits, OTL::LookupSubtable subtable,
                                           CoverageBitmap* bitmap, const GlyphFilter& filter,
                                           size_t alternate = 0);
TPLRef<PLData> CreateSingleSubstitutionLookupTable(ConversionLimits& limits, OTL::LookupSubtable subtable,
                                                   CoverageBitmap* bitmap, const GlyphFilter& filter,
                                                   size_t alternate = 0);
