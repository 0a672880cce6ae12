// What 'GSUB' and 'GPOS' have in common: selecting the script and language system, and resolving features to
// lookups.
#pragma once

#include <compare>

#include "core/TPublishedMap.h"
#include "faces/tables/FeatureBuffer.h"
#include "faces/tables/FeatureVariations.h"
#include "faces/tables/GDEF.h"

class TBaseFont;

namespace OTL {

class Lookup;

// A lookup to apply, and which alternate to take if it is an alternate substitution.
struct PlannedLookup {
  uint16_t lookup;
  uint16_t alternate;
  friend auto operator<=>(const PlannedLookup&, const PlannedLookup&) = default;
};
using PlannedLookups = TInlineVector<PlannedLookup, 30>;

// A few features that engines turn on together; 0 behind the last.
using FeatureTags = std::array<uint32_t, 7>;

// For text in one script and language. It borrows the table and all else that it is given.
class GCommon {
 public:
  enum class Kind : uint32_t { GSUB = 0, GPOS = 1 };

  // What the table has to know of its font.
  struct Font {
    const TBaseFont* face = nullptr;  // which keeps the lookups; without it none can be applied
    bool isVertical = false;
    bool ignoresScriptAnalysis = false;
    const FeatureSubstitutions* substitutions = nullptr;  // for this table at the font's coordinates
  };

  virtual ~GCommon() = default;

  explicit operator bool() const { return bool(fTable); }
  Kind TableKind() const { return fKind; }
  TableView Table() const { return fTable; }
  const GDEF& GlyphDefinitions() const { return fGDEF; }

  // What was chosen. The script may differ from the one asked for: 'DFLT' is the fallback for every script.
  const LangSysTable& LangSys() const { return fLangSys; }
  uint32_t ScriptTag() const { return fScriptTag; }
  // Such as 'dev2'; 0 for a font with the script's oldest tag.
  uint32_t VersionedScriptTag() const { return fVersionedScriptTag; }
  bool FoundLanguage() const { return fFoundLanguage; }

  // In the order in which they are applied; empty when the font has none of the features.
  PlannedLookups GetLookups(const FeatureBuffer& features, bool withRequiredFeature = false) const;
  // The same for features that are asked for with every run. The answer is kept.
  const PlannedLookups& LookupsOf(const FeatureTags& tags) const;
  // Those that the language system offers, without the required one.
  FeatureList GetFeatures() const;
  bool HasFeature(uint32_t tag) const;

  LookupTable LookupAt(size_t index) const;  // absent when the table has no such lookup
  // Ready to be applied, and kept with the face; null when the table has no such lookup.
  const Lookup* NthLookup(size_t index) const;
  // The glyphs at which a subtable may begin to apply.
  virtual Coverage GetCoverageForSubtable(uint16_t type, TableView subtable) const = 0;

 protected:
  GCommon(Kind kind, const Font& font, TableView table, const GDEF& gdef, uint32_t scriptTag,
          uint32_t langSysTag);

 private:
  ScriptTable SelectScript(uint32_t scriptTag);
  void InitLangSysTable(uint32_t scriptTag, uint32_t langSysTag);
  bool SelectLangSys(const ScriptTable& script, uint32_t langSysTag);
  bool LacksVerticalForms() const;
  void AddLookups(size_t featureIndex, uint16_t alternate, PlannedLookups& lookups) const;

  Kind fKind;
  Font fFont;
  const GDEF& fGDEF;
  TableView fTable;  // empty when it is absent or invalid
  TagList fFeatures;
  LookupListTable fLookups;
  LangSysTable fLangSys;
  uint32_t fScriptTag = 0;
  uint32_t fVersionedScriptTag = 0;
  bool fFoundLanguage = false;
  struct TagsKey {
    uint32_t first;  // tells nearly all keys apart
    FeatureTags tags;
    friend bool operator==(const TagsKey&, const TagsKey&) = default;
  };
  TPublishedMap<TagsKey, PlannedLookups> fLookupsOfTags;
};

// Whether the table treats all its scripts alike, so that text need not be itemized by script for it.
bool IgnoreScriptAnalysis(TableView layout);

}  // namespace OTL
