// Draws the glyphs of a font: all glyphs that the library shows come through here.
//
// Whoever draws has set the font in the context before (TFont::SetInContext).
#pragma once

#include "fonts/TFont.h"
#include "platform/tracery/DRContextText.h"

// What drawing asks of the run that glyphs belong to.
struct DrawnRun {
  bool isRightToLeft = false;          // then the last glyph is the first to be drawn
  const DRTextRecord* text = nullptr;  // for contexts that keep the characters
  DRAffineTransform textMatrix{};      // its part of the context's: what its font and stretching ask for
};

struct DrawGlyphsConfiguration {
  DRAffineTransform glyphTransform{};  // of the shapes alone; glyphs stay at their positions
  DrawnRun run{};
  const PLObject* textEffects = nullptr;  // draws what would be outlines or layers
  bool keepsImageSize = false;            // also under a text matrix that shrinks
};

// Positions are in text space, and the text position stays.
void DrawGlyphsAtPositions(const TFont& font, const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                           DRContext* context, const DrawGlyphsConfiguration& configuration);

// Begins at the text position and leaves it after the last glyph. Advances are in user space.
void DrawGlyphsWithAdvances(const TFont& font, const uint16_t* glyphs, const DRSize* advances, PLIndex count,
                            DRContext* context, const DrawnRun* run);
