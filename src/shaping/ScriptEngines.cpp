// Which engine prepares the glyphs of each script, and which features are left for all glyphs then.
#include <unicode/uscript.h>

#include "shaping/TOpenTypeMorph.h"

EngineFeatures TOpenTypeMorph::ApplyShapingEngine(OTL::GlyphLookups&, SyncState&) {
  const int32_t script = fSystem.script;
  const bool takesAnyOrder = script == USCRIPT_ARABIC || script == USCRIPT_SYRIAC;
  if (!fHasPlainOrder && !takesAnyOrder) return {};
  // Not built yet: the engines of all scripts that need one.
  switch (script) {
    case USCRIPT_HAN:
    case USCRIPT_KATAKANA_OR_HIRAGANA:
    case USCRIPT_HANGUL:
      return {.off = Tag("calt")};
    case USCRIPT_MYANMAR:
      return {.on = {Tag("clig"), Tag("liga")}, .areRequired = true};
    default:
      return {};
  }
}
