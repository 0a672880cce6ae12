// Replaces glyphs as the substitution tables of their fonts say.
#pragma once

#include "core/TCharStream.h"
#include "shaping/TRunGlue.h"

struct TShapingEngine {
  // Whether anything changed. Each run learns by which kind of tables it was shaped.
  static bool ShapeGlyphs(TRunGlue& glyphs, const TCharStream& text);
  // For text that needs no shaping: positioning asks for the tables too.
  static void NoteShapingTypes(TLine& line);
};
