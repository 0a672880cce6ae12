// A font as documents embed it: cairo's face over a FreeType face of its own.
#pragma once

#include <span>

#include "platform/tracery/Cairo.h"
#include "platform/tracery/DRFont.h"

CairoFontFace MakeEmbeddedFont(const FRFont& font);  // null for a damaged font

// A Type 3 font of the outlines, for fonts whose bytes cairo must not see.
CairoFontFace MakeOutlineFont(const DRFont& font);

// Carries the text of what is drawn as images. Its glyphs are half an em wide, with a speck of ink, since
// cairo drops text without.
CairoFontFace MakeUnseenFont();

// The face at a size, if cairo can show all these glyphs with it. An attempt that fails would end the
// whole document.
CairoScaledFont SizedForGlyphs(cairo_font_face_t* face, const cairo_matrix_t& fontMatrix,
                               const cairo_matrix_t& matrix, std::span<const cairo_glyph_t> glyphs);
