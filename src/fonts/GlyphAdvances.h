// Advances of a font's glyphs before they are scaled.
#pragma once

#include "fonts/TFont.h"

// In font units, along the line. False when the face can't tell.
bool GetUnscaledAdvances(const TFont& font, const uint16_t* glyphs, double* advances, AdvanceStride stride,
                         long count, QLFontOrientation orientation);
