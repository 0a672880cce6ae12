// Writes a contextual subtable, 'morx' type 1: for a chaining rule, or for Arabic joining.
#pragma once

#include "conversion/LigInput.h"
#include "conversion/MorxSubtableBuilder.h"

class TBaseFont;
struct ArabicLookups;

class MorxContextualSubtableBuilder : public MorxStateTableSubtableBuilder<MorxStateEntryTwo> {
 public:
  // Substitutes a glyph that comes between those of the sets, in the order of processing. False without a set
  // before it, and when the table substitutes nothing.
  bool FromSubstitution(ConversionLimits& limits, MorxSubtableOptions options, const GlyphSets& before,
                        const GlyphSets& after, const PLData* substitutes, const GlyphList& ignored);

  // The joining subtable, from a font's positional features (ArabicJoining.cpp) or from its presentation
  // forms (ArabicConversion.cpp).
  bool FromArabicLookups(const TBaseFont& font, ConversionLimits& limits, MorxSubtableOptions options,
                         const ArabicLookups& lookups);
  bool FromArabicPresentationForms(const TBaseFont& font, MorxSubtableOptions options);

  TPLRef<PLData> CreateSubtableData() const { return CreateStateTableData({fSubstitutionTable}); }

 private:
  bool SetSubstitutionTable(std::initializer_list<const PLData*> lookupTables);  // false when one is null

  // False when what earlier lookups make of the letters has no joining type.
  bool PrepareArabicStateTable(const TBaseFont& font, const LigInputs& prevLigatures,
                               const GlyphList& expandedGlyphs);
  bool BuildArabicSubtableData(const PLData* initial, const PLData* medial, const PLData* final,
                               const PLData* isolated) {
    return SetSubstitutionTable({initial, medial, final, isolated});
  }

  TableBytes fSubstitutionTable;
};
