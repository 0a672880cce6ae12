// The final reordering of Indic syllables, after the basic 'GSUB' features have formed the conjuncts: moves
// reph, pre-base matras and pre-base-reordering consonants.
#pragma once

#include "shaping/engines/indic/IndicClassTable.h"
#include "text/glue/GlyphGrowth.h"
#include "text/glue/TRunGlue.h"

class PostGSUBFixups {
 public:
  enum class Piece : uint8_t {
    Sign,
    PreBaseConsonant,  // with the virama before it. It moves only when the font has ligated them.
  };

  // Glyphs are counted as they are when the lookups are applied. Neighbours with one target go together.
  void add(PLIndex target, PLIndex source, PLIndex count, Piece piece = Piece::Sign);
  void clear() { fFixups.clear(); }
  // Keeps the indices right when a substitution has added glyphs.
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
