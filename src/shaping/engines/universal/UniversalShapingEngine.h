// The universal shaping engine (USE), for the complex scripts that have no engine of their own.
//
// The text is segmented into syllables. Within each, the basic features are applied in stages; then repha and
// pre-base glyphs are reordered. The presentation features are left for the pass after the engine.
// https://learn.microsoft.com/typography/script-development/use
#pragma once

#include "core/TCharStreamIterator.h"
#include "shaping/engines/GlyphClusters.h"
#include "shaping/engines/universal/UniversalClassTable.h"
#include "shaping/engines/universal/UniversalClusters.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"

// Made for one pass over a view in which each glyph stands for one character, in either direction.
class UniversalShapingEngine {
 public:
  UniversalShapingEngine(const TCharStream& text, TRunGlue& glyphs, const UniversalClassTable& classes)
      : fText(text), fGlyphs(glyphs), fInTextOrder(glyphs), fClasses(classes) {}

  // Tai Tham in normalized text has the sakot before the tone marks, and not before the consonant that it
  // subjoins. Moves it there, also for fonts that know no script.
  static bool MoveSakots(const TCharStream& text, TRunGlue& glyphs);

  // Afterwards the plan holds the positional forms of joining scripts and nothing else.
  bool ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan);

 private:
  using Syllable = GlyphCluster<UniversalCluster::Type>;
  struct Stage;

  bool OrderMarks(std::span<ClassifiedCharacter> text) const;
  bool FindSyllables();
  bool InsertDottedCircles();
  bool SplitVowels();
  PLIndex SplitVowel(PLIndex index, char32_t vowel);
  void ApplyStage(const Stage& stage, const OTL::GSUB& gsub, SyncState& sync);

  // --- Reordering (UniversalReordering.cpp)
  bool ReorderSyllables();
  bool MoveRepha(const Syllable& syllable);
  bool MoveSignsBeforeBase(const Syllable& syllable);

  const TCharStream& fText;
  TRunGlue& fGlyphs;
  const GlyphsInTextOrder fInTextOrder;
  const UniversalClassTable& fClasses;
  GlyphClusters<UniversalCluster::Type> fSyllables;
};

// In the class words of glyphs, above their classes.
enum : uint32_t {
  kIsSubstituted = 0x10000,
  kIsPreBaseForm = 0x20000,  // of a consonant, by the font's lookups
};
