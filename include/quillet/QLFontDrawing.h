// Drawing single glyphs of a font. Whole texts are drawn by their lines (QLLine.h).
#pragma once

#include <plinth/PLBitVector.h>
#include <quillet/QLFont.h>
#include <tracery/DRContext.h>

#include <functional>

extern "C" {
// At positions that count from the text position, with the matrix of the font for the shapes of the glyphs.
// Lines move the text position: set it to (0, 0) after drawing one.
PL_EXPORT void QLFontDrawGlyphs(QLFontRef font, const uint16_t* glyphs, const DRPoint* positions,
                                PLIndex count, DRContextRef context);
// The same without the matrix of the font.
PL_EXPORT void QLFontDrawGlyphsAtPositions(QLFontRef font, const uint16_t* glyphs, const DRPoint* positions,
                                           PLIndex count, DRContextRef context);
// Side by side from the text position on, which moves behind the last glyph. Fonts give the advances of
// vertical text as widths too.
PL_EXPORT void QLFontDrawGlyphsWithAdvances(QLFontRef font, const uint16_t* glyphs, const DRSize* advances,
                                            PLIndex count, DRContextRef context);
// With the advances that the font gives them. The point is in user space.
PL_EXPORT void QLFontDrawGlyphsAtPoint(QLFontRef font, const uint16_t* glyphs, PLIndex count, DRPoint point,
                                       DRContextRef context);

// The outline of a glyph, in points, with the font's matrix; null without one. The matrix may be null.
PL_EXPORT DRPathRef QLFontCreatePathForGlyph(QLFontRef font, uint16_t glyph, const DRAffineTransform* matrix);

// The colours of the palette that the font was made with, as DRColors; none for most fonts.
PL_EXPORT PLArrayRef _QLFontGetPaletteColors(PLTypeRef font);
// A bit for each glyph of the font, set for its colour glyphs. Null for plain fonts.
PL_EXPORT PLBitVectorRef QLFontCopyColorGlyphCoverage(PLTypeRef font);

// Visits the ranges of glyphs that are drawn together, and whether they are painted as one shape. The
// direction is above 0 for text that runs to the right and below 0 for text that runs to the left. No
// options are defined: pass 0.
PL_EXPORT void QLFontEnumerateOverlappingGlyphs(
    QLFontRef font, const uint16_t* glyphs, PLIndex count, PLIndex direction, uint64_t options,
    const std::function<void(PLRange glyphs, bool isMerged)>& visit);
}
