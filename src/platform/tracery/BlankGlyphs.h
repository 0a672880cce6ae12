// Glyphs of a font that have no ink. They tell viewers of a document where its letters and words end.
#pragma once

#include "platform/tracery/DRFont.h"

struct BlankGlyphs {
  explicit BlankGlyphs(const DRFont& font);

  struct Blank {
    uint16_t id = 0;   // 0 where the font has none
    double width = 0;  // in ems
  };
  Blank space;
  Blank edge;    // of a piece of text, without a width if possible
  Blank letter;  // stands for a letter that has no glyph of its own
};
