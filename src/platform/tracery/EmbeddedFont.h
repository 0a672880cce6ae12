// Fonts as documents embed them.
#pragma once

#include <atomic>
#include <span>
#include <vector>

#include "platform/tracery/Cairo.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/EmbeddingCheck.h"

// Cairo's face over a FreeType face of its own. It stays with the font, so that cairo measures the glyphs
// once for all documents.
class EmbeddedFont {
 public:
  explicit EmbeddedFont(const FRFont& font);

  // Null unless the font can be embedded with these glyphs.
  cairo_font_face_t* faceFor(std::span<const cairo_glyph_t> glyphs) const;

 private:
  bool isSound(unsigned long glyph) const;

  const EmbeddingCheck fCheck;
  mutable std::vector<std::atomic<bool>> fKnownAsSound;  // by glyph; empty when none is
  CairoFontFace fFace;
};

// A Type 3 font of the outlines, for fonts whose bytes cairo must not see.
CairoFontFace MakeOutlineFont(const DRFont& font);

// Carries the text of what is drawn as pictures: the same glyphs, each with no more than a speck of ink.
CairoFontFace MakeUnseenFont(const DRFont& font);

// PDF viewers judge the size of a Type 3 font by its first glyph, taken to be half as wide as high. So before
// any other, such a font shows one that is. It stands for a space: many viewers show a glyph without text as
// U+FFFD.
void ShowGauge(cairo_t* cr, cairo_scaled_font_t* font, std::span<const cairo_glyph_t> glyphsToFollow);

struct SizedFont {
  CairoScaledFont
      font;             // null when cairo can't show all the glyphs: the attempt would end the whole document
  bool hasInk = false;  // in these glyphs
};
SizedFont SizedForGlyphs(cairo_font_face_t* face, const cairo_matrix_t& matrix,
                         std::span<const cairo_glyph_t> glyphs);
