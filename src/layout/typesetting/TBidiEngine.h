// Puts the glyphs of right-to-left text in the order in which they stand on the page.
#pragma once

#include "layout/model/TLine.h"
#include "layout/typesetting/TBidiLevelsProvider.h"

class TBidiEngine {
 public:
  TBidiEngine(TBidiLevelsProvider& levels, const TCharStream& text) : fLevels(levels), fText(text) {}

  // Splits runs where the level changes and turns their glyphs round, while the runs stay in text order.
  void ReorderGlyphs(TLine& line);

 private:
  bool ReorderGlyphsInDirectionRange(TLine& line, PLRange range, QLWritingDirection direction);
  PLIndex NewLevelRun(TLine& line, PLRange range, uint8_t level);
  void MirrorGlyphs(TRun& run, PLRange range) const;

  TBidiLevelsProvider& fLevels;
  const TCharStream& fText;
};
