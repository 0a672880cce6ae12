// Brings the letters and signs of Indic syllables into the order in which a font expects them. When the font
// has formed its conjuncts, some signs are moved again.
#pragma once

#include "shaping/SyncState.h"
#include "shaping/engines/OpenTypeShapingEngine.h"
#include "shaping/engines/indic/IndicFontClasses.h"
#include "shaping/engines/indic/PostGSUBFixups.h"
#include "shaping/otl/GlyphLookups.h"

class IndicShapingEngine final : public OpenTypeShapingEngine {
 public:
  IndicShapingEngine(const TCharStream& text, TRunGlue& glyphs, const IndicClassTable& script,
                     const OTL::GSUB& gsub);

  // Of version 1, which has a single pass: the features of presentation are among those of the engine.
  bool IsVersion1() const { return fIsVersion1; }
  const uint32_t* Features() const override;
  // When the glyphs are in order: applies the features and gives the signs their final places.
  void ApplyLookups(const OTL::GlyphLookups& plan, SyncState& sync);

 protected:
  void SetFeatures(OpenTypeReorderingOutput& output) override;

 private:
  class Syllable;
  class Version1Syllable;
  class Version2Syllable;

  // Two exchanges of neighbours that let the font see what the text means
  void PutJoinersAfterRa();
  bool PutNuktasFirst(PLRange syllable);
  void ExchangeWithNext(PLIndex index);

  PLIndex FindSyllableEnd(PLIndex start);
  PLIndex WalkSyllable(PLIndex start) const;
  // A character of its own that goes above the letter after it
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
