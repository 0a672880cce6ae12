// Puts the space glyph in place of a ZWJ or ZWNJ that a font lacks, for as long as text is shaped.
#pragma once

#include "text/glue/TRunGlue.h"

// Lookups pass over deleted glyphs. Where a joiner has to keep glyphs apart, the font's space takes its
// place: for a ZWNJ, and for a ZWJ behind a virama, which asks for a half form instead of a conjunct.
class JoinerStandIns {
 public:
  void Insert(TRunGlue& glyphs, const TCharStream& text);
  void Remove(TRunGlue& glyphs) const;

 private:
  TInlineVector<PLIndex, 30> fCharacters;  // ascending
};
