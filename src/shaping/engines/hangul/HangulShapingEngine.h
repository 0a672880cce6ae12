// Puts Korean letters together to syllables, and tone marks beside them.
//
// Text may write a syllable as one character or as its letters. A font has most syllables as one glyph; it
// builds the others, which old texts have, from forms of their letters.
#pragma once

#include "core/TCharStreamIterator.h"
#include "shaping/TRunGlue.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"

// Made for one pass over a view in which each glyph stands for one character, in the order of the text.
class HangulShapingEngine {
 public:
  HangulShapingEngine(const TCharStream& text, TRunGlue& glyphs) : fText(text), fGlyphs(glyphs) {}

  // Adds the forms of letters to the plan. True when glyphs changed.
  bool SetFeatures(const OTL::GSUB& gsub, OTL::GlyphLookups& plan);

 private:
  struct Syllable {
    PLIndex count = 1;  // of its glyphs
    bool isHangul = false;
    bool isPrecomposed = false;  // the leading consonant and the vowel are one character
    // 0 for those that it lacks, and for all in what is not made of several letters.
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
