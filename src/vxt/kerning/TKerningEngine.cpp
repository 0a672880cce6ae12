#include "vxt/kerning/TKerningEngine.h"

// Not built yet: positioning. Glyphs stand side by side.
bool TKerningEngine::PositionGlyphs(TRunGlue&, const TCharStream&, uint32_t) { return false; }
bool TKerningEngine::PositionGlyphs(TRunGlue&, ShapingType, const ScriptAndLangSys*, const PLString*,
                                    const TCharStream*, uint32_t) {
  return true;
}
