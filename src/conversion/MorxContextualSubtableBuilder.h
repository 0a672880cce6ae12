// Writes a contextual subtable, 'morx' type 1: for a chaining rule, or for Arabic joining.
#pragma once

#include "conversion/ContextMachine.h"
#include "conversion/LigInput.h"
#include "conversion/MorxSubtableBuilder.h"

class TBaseFont;
struct ArabicLookups;

class MorxContextualSubtableBuilder : public MorxStateTableSubtableBuilder<MorxStateEntryTwo> {
 public:
  // Substitutes single glyphs between others. False when a machine with one mark can't do it.
  bool FromRules(ConversionLimits& limits, MorxSubtableOptions options, std::span<const ContextRule> rules,
                 bool isAgainstText, const GlyphList& ignored);

  // The joining subtable, from a font's positional features (ArabicJoining.cpp) or from its presentation
  // forms (ArabicConversion.cpp).
  bool FromArabicLookups(const TBaseFont& font, ConversionLimits& limits, MorxSubtableOptions options,
                         const ArabicLookups& lookups);
  bool FromArabicPresentationForms(const TBaseFont& font, MorxSubtableOptions options);

  TPLRef<PLData> CreateSubtableData() const { return CreateStateTableData({fSubstitutionTable}); }

 private:
  bool SetSubstitutionTable(std::span<const TPLRef<PLData>> lookupTables);  // false when one is null

  // Without lookups the font has only presentation forms, and no better table to go by. With them this is
  // false when a glyph, or what earlier lookups make of it, has no joining type or several.
  bool PrepareArabicStateTable(const TBaseFont& font, const ArabicLookups* lookups);

  TableBytes fSubstitutionTable;
};
