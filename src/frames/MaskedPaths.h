// Masks glyph outlines out of a path, for borders that leave room for text.
#pragma once

#include "platform/tracery/DRPath.h"

// The area without the glyphs, and without a rim of half the width around them. What is left of it in pieces
// smaller than the width goes, too. The transform, which may be null, is that of the glyphs. Trimmed sides
// keep the whole area at its left and right edge.
TPLRef<DRPath> CreateMaskedPath(const DRPath* area, const DRPath* glyphs, double width,
                                const DRAffineTransform* transform, bool trimsSides);
