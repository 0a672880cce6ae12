// Which glyphs of a font are colour glyphs.
#include <quillet/QLFontDrawing.h>

#include "faces/tables/COLR.h"
#include "fonts/TFont.h"
#include "platform/plinth/PLBitVector.h"
#include "platform/vecglyph/VecglyphTable.h"

// Collects in one bit vector the glyphs that SVG documents, bitmap strikes or 'COLR' layer records
// cover. The result is null if the object yields no font or the font has none of these sources;
// otherwise its reference passes to the caller.
PLBitVectorRef QLFontCopyColorGlyphCoverage(PLTypeRef object) {
  const TFont* const font = FontWithFace(_QLFontEnsureFontRef(object));
  if (!font) return nullptr;
  const TBaseFont& face = *font->GetBaseFont();
  const VecglyphTable* const documents = font->ensureSVGTableObject();
  const auto layers = face.CopyTable(Tag("COLR"));
  if (!documents && !layers && !font->GetGlyphImages()) return nullptr;

  auto coverage = PLMake<PLBitVector>(face.GetGlyphCount());
  if (documents)
    documents->forEachGlyphRange([&](uint16_t first, uint16_t last) { coverage->set(first, last); });
  // The bound keeps glyph below 0xFFFF, so the casts to 16 bits lose nothing; without strikes the
  // loop ends at once.
  for (long glyph = 0; font->GetGlyphImages() && glyph < std::min<long>(face.GetGlyphCount(), 0xFFFF);
       ++glyph) {
    if (font->HasColorBitmapForGlyph(uint16_t(glyph))) coverage->set(glyph, glyph);
  }
  EnumerateGlyphsWithLayerRecords(layers.get(), [&](uint16_t glyph) { coverage->set(glyph, glyph); });
  return coverage.detach();
}
