// Applies bidi levels to a line: reverses and mirrors the glyphs of right-to-left runs.
#pragma once

#include "layout/typesetting/TBidiLevelsProvider.h"
#include "text/TLine.h"

class TBidiEngine {
 public:
  TBidiEngine(TBidiLevelsProvider& levels, const TCharStream& text) : fLevels(levels), fText(text) {}

  // Splits runs where the bidi level changes and reverses right-to-left glyphs, while the runs stay in
  // logical order.
  void ReorderGlyphs(TLine& line);

 private:
  bool ReorderGlyphsInDirectionRange(TLine& line, PLRange range, QLWritingDirection direction);
  PLIndex NewLevelRun(TLine& line, PLRange range, uint8_t level);
  void MirrorGlyphs(TRun& run, PLRange range) const;

  TBidiLevelsProvider& fLevels;
  const TCharStream& fText;
};
