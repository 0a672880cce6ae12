// The Indic engine: finds syllables and their base consonants, and does the initial reordering. After the
// basic features have formed the conjuncts, the final reordering moves reph and pre-base matras.
// https://learn.microsoft.com/typography/script-development/devanagari
#pragma once

#include "shaping/engines/OpenTypeShapingEngine.h"
#include "shaping/engines/indic/IndicFontClasses.h"
#include "shaping/engines/indic/PostGSUBFixups.h"
#include "shaping/otl/GlyphLookups.h"
#include "text/glue/SyncState.h"

class IndicShapingEngine final : public OpenTypeShapingEngine {
 public:
  IndicShapingEngine(const TCharStream& text, TRunGlue& glyphs, const IndicClassTable& script,
                     const OTL::GSUB& gsub);

  bool IsVersion1() const { return fIsVersion1; }
  // In the final reordering, after which the presentation features are applied. Most scripts of version 1
  // have a single pass, with these among the features of the engine.
  bool MovesGlyphs() const { return !fIsVersion1 || fScript.rules.movesGlyphsInVersion1; }
  const uint32_t* Features() const override;
  // After the initial reordering: applies the features and does the final reordering.
  void ApplyLookups(const OTL::GlyphLookups& plan, SyncState& sync);

 protected:
  void SetFeatures(OpenTypeReorderingOutput& output) override;

 private:
  class Syllable;
  class Version1Syllable;
  class Version2Syllable;

  // Two swaps of neighbours that let the font see what the text means
  void PutJoinersAfterRa();
  bool PutNuktasFirst(PLRange syllable);
  void ExchangeWithNext(PLIndex index);
  void ComposeNuktas();

  bool IsLoneSubscript(PLRange syllable);
  PLIndex FindSyllableEnd(PLIndex start);
  PLIndex WalkSyllable(PLIndex start) const;
  // An encoded reph, which goes above the consonant after it
  bool HasDotReph(PLIndex start) const;
  bool FormsReph(PLRange glyphs) const;  // whether the font makes one of them
  uint32_t CategoryAt(PLIndex index) const { return fClasses[size_t(index)] & IndicClass::kCategory; }

  const OTL::GSUB& fGSUB;
  const bool fIsVersion1;
  const IndicClassTable& fScript;        // with what the font does, when it has rules for the script
  TInlineVector<uint32_t, 30> fClasses;  // one for each glyph
  PostGSUBFixups fFixups;
  bool fHasExchanged = false;
};
