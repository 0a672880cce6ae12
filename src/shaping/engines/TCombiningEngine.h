// Joins letters with the marks that follow them, where the font has one glyph for both.
#pragma once

#include "core/TCharStream.h"
#include "shaping/TRunGlue.h"

class TCombiningEngine {
 public:
  struct Result {
    bool changed = false;
    bool resolvedAll = false;   // no mark is left to be positioned
    bool needsShaping = false;  // a letter was taken apart
  };

  TCombiningEngine(TRunGlue& glyphs, const TCharStream& text) : fGlyphs(glyphs), fText(text) {}
  Result ResolveCombiningMarks(uint32_t options);

 private:
  [[maybe_unused]] TRunGlue& fGlyphs;
  [[maybe_unused]] const TCharStream& fText;
};
