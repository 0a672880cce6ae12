// Turns one GSUB lookup after the other into the subtables of a morph chain.
#pragma once

#include "conversion/LookupPlan.h"
#include "conversion/MorxLigatureSubtableBuilder.h"
#include "conversion/MorxTableBuilder.h"
#include "conversion/SubstFormat3.h"

class LookupConverter {
 public:
  LookupConverter(const TBaseFont& font, const OTL::LookupListTable& lookups,
                  std::optional<ArabicLookups> arabic, MorxChainBuilder& chain, ConversionLimits& limits);

  // Appends its subtables to the chain. False when a morph table can't do what the lookup does.
  bool Convert(const LookupInfo& info, uint32_t subFeatureFlags);

 private:
  bool CollectIgnoredGlyphs(const OTL::LookupTable& lookup);
  bool ConvertJoining();
  bool ConvertSingle(OTL::LookupSubtable subtable, size_t alternate);
  bool ConvertMultiple(TableView subtable, ScriptDirection direction);
  bool ConvertLigatures(TableView subtable);
  bool ConvertChainingRules(const OTL::LookupTable& lookup);
  bool ConvertSinglesInContext(std::span<const SubstFormat3> rules);
  bool ConvertLigaturesInContext(const SubstFormat3& rule);

  bool AppendLigatures(MorxSubtableOptions options, const LigatureContext& context, const LigInputs& inputs);
  bool NoteSubstitutes(const PLData* lookupTable);
  OTL::LookupSubtable NestedSubtable(const SubstFormat3& rule) const;  // of type 0 when there are several

  const TBaseFont& fFont;
  const OTL::LookupListTable& fLookups;
  std::optional<ArabicLookups> fArabic;  // until the joining subtable is made
  MorxChainBuilder& fChain;
  ConversionLimits& fLimits;

  // Of the lookup that is being converted.
  MorxSubtableOptions fOptions{};
  GlyphList fIgnored;
};
