#include "shaping/engines/OpenTypeClassTable.h"

#include <vector>

void OpenTypeClassTable::AddShapingGlyphs(
    const TBaseFont& face, const std::function<void(uint16_t first, uint16_t last)>& visit) const {
  std::vector<uint16_t> glyphs(size_t(fLast - fFirst + 1));
  face.GetGlyphsForCharacterRange({fFirst, PLIndex(glyphs.size())}, glyphs.data());
  for (const uint16_t glyph : glyphs) {
    if (glyph) visit(glyph, glyph);
  }
}
