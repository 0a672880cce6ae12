// Signs that find their final place only when the font has formed its conjuncts: a reph, vowel signs before
// the base, and consonants that are drawn there.
#pragma once

#include "shaping/GlyphGrowth.h"
#include "shaping/TRunGlue.h"
#include "shaping/engines/indic/IndicClassTable.h"

class PostGSUBFixups {
 public:
  enum class Piece : uint8_t {
    Sign,
    PreBaseConsonant,  // with the virama before it. It moves only when the font has made one glyph of them.
  };

  // Glyphs are counted as they are when the font's rules are applied. Neighbours with one target go together.
  void add(PLIndex target, PLIndex source, PLIndex count, Piece piece = Piece::Sign);
  void clear() { fFixups.clear(); }
  // Keeps the places right when more glyphs have taken the place of some.
  void Follow(GlyphGrowth& growth);

  // Whether a glyph moved. The virama's glyph shows where the font formed no conjunct; 0: it has none.
  bool apply(TRunGlue& glyphs, uint16_t viramaGlyph, const IndicClassTable& script) const;

 private:
  struct FixupData {
    PLIndex target;
    PLIndex source;
    PLIndex count;
    Piece piece;
  };
  class Mover;

  TInlineVector<FixupData, 8> fFixups;
};
