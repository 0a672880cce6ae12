// The fonts and images that a document embeds, each once. Cairo writes them when the surface is finished,
// which for a program's own surface is after all contexts are gone, so they belong to the surface.
#pragma once

#include <span>
#include <unordered_map>

#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRImage.h"
#include "platform/tracery/EmbeddingCheck.h"

class DocumentResources {
 public:
  static DocumentResources& Of(cairo_surface_t* document);

  cairo_surface_t* surfaceOf(const DRImage& image);
  // The font itself where it passes the check with these glyphs, else one made of its outlines. May be null.
  cairo_font_face_t* faceOf(const DRFont& font, std::span<const cairo_glyph_t> glyphs);
  cairo_font_face_t* unseenFaceOf(const DRFont& font);

 private:
  struct Font {
    explicit Font(const DRFont& font);

    TPLRef<DRFont> font;
    EmbeddingCheck check;
    std::vector<uint8_t> isSound;  // by glyph, as far as they were checked; empty when none is
    CairoFontFace outlines, unseen;
  };

  std::unordered_map<const DRImage*, CairoSurface> fImages;  // a surface keeps its image
  std::unordered_map<const DRFont*, Font> fFonts;
};
