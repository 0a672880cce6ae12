// The Hangul engine: composes jamo to syllables and reorders tone marks.
//
// Text may have a syllable precomposed or as conjoining jamo. A font has most syllables as one glyph; it
// builds the others, those of Old Hangul, from jamo with 'ljmo', 'vjmo' and 'tjmo'.
// https://learn.microsoft.com/typography/script-development/hangul
#pragma once

#include "core/TCharStreamIterator.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"
#include "text/glue/TRunGlue.h"

// Made for one pass over a view in which each glyph stands for one character, in the order of the text.
class HangulShapingEngine {
 public:
  HangulShapingEngine(const TCharStream& text, TRunGlue& glyphs) : fText(text), fGlyphs(glyphs) {}

  // Adds the jamo features to the plan. True when glyphs changed.
  bool SetFeatures(const OTL::GSUB& gsub, OTL::GlyphLookups& plan);

 private:
  struct Syllable {
    PLIndex count = 1;  // of its glyphs
    bool isHangul = false;
    bool isPrecomposed = false;  // the leading consonant and the vowel are one character
    // 0 for those that it lacks, and for all in what is not made of several jamo.
    char16_t leading = 0, vowel = 0, trailing = 0;
  };

  char16_t CharacterAt(PLIndex glyph);  // 0 behind the last one
  Syllable ReadSyllable(PLIndex first);
  bool Compose(PLIndex first, const Syllable& syllable);
  bool Decompose(PLIndex first, Syllable& syllable);
  bool MoveToneMark(PLIndex toneMark, PLIndex syllable);
  bool InsertDottedCircle(PLIndex toneMark);

  TCharStreamIterator fText;
  TRunGlue& fGlyphs;
};
