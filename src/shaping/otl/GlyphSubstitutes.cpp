#include "shaping/otl/GlyphSubstitutes.h"

// Not built yet: walking the single and alternate substitutions of the 'GSUB' table.
bool AddVariantsOfGlyph(const TFont&, uint16_t,
                        const std::function<void(uint16_t variant, const PLObject* setting)>&) {
  return true;
}
