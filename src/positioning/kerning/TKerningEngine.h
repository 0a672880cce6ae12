// The entry to positioning: kerning and mark attachment by 'GPOS', 'kerx' or 'kern', and tracking.
#pragma once

#include "core/TCharStream.h"
#include "core/locale/LanguageSystems.h"
#include "faces/FontTypes.h"
#include "text/glue/TRunGlue.h"

struct TKerningEngine {
  // Whether anything changed. The flags are those of encoding. Tracking may leave the view stale.
  static bool PositionGlyphs(TRunGlue& glyphs, const TCharStream& text, uint32_t encodingFlags);
  // The same without tracking, for a view that has glyphs.
  static bool KernGlyphs(TRunGlue& glyphs, const TCharStream& text, uint32_t encodingFlags);
  // For the glyphs of a client, by the type of their font. All that is handed by pointer may be null; then
  // the language tells the script. The options are those of QLFontShapeGlyphs. False when a glyph could not
  // be moved.
  static bool PositionGlyphs(TRunGlue& glyphs, ShapingType type, const ScriptAndLangSys* system,
                             const PLString* language, const TCharStream* text, uint32_t options);
};
