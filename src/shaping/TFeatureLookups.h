// Resolves the features of a text to 'GSUB' lookups. Each font caches them for its own feature settings.
#pragma once

#include <array>

#include "core/TPublishedMap.h"
#include "core/locale/LanguageSystems.h"
#include "fonts/TFont.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"

// The features that a script engine turns on or off for all glyphs, beside those that it has applied itself.
struct EngineFeatures {
  std::array<uint32_t, 17> on{};  // tags up to a 0
  uint32_t off = 0;               // a feature that is on in other scripts
  bool areRequired = false;       // no setting turns them off

  friend bool operator==(const EngineFeatures&, const EngineFeatures&) = default;
};

class TFeatureLookups {
 public:
  static TFeatureLookups& Of(const TFont& font);

  struct Text {
    int32_t script;
    uint32_t scriptOfTable;  // the tag that the table has chosen for it
    uint32_t langSys;
    bool isVertical;
    EngineFeatures engine;

    friend bool operator==(const Text&, const Text&) = default;
  };
  // The table is that of the text's script and language.
  const OTL::PlannedLookups& Get(const TFontFeatureSettingList& settings, const OTL::GSUB& gsub,
                                 const Text& text);

  // Where no engine chooses features by glyph, all runs have the same plan. The table is the font's own.
  struct PlainRun {
    const OTL::GSUB* table;
    int32_t script;
    bool hasPlainOrder, isRightToLeft, isVertical;

    friend bool operator==(const PlainRun&, const PlainRun&) = default;
  };
  struct Plan {
    OTL::GlyphLookups lookups;
    OTL::GlyphSet triggers;  // most short runs have none of them
    bool hasOptionalLigatures;
  };
  TPublishedMap<PlainRun, Plan> plans;

 private:
  TPublishedMap<Text, OTL::PlannedLookups> fLookups;
};
