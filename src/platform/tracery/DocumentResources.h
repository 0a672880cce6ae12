// The fonts and images that a document embeds, each once. Cairo writes them when the surface is finished,
// which for a program's own surface is after all contexts are gone, so they belong to the surface.
#pragma once

#include <deque>
#include <span>
#include <unordered_map>

#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRImage.h"

class DocumentResources {
 public:
  static DocumentResources& Of(cairo_surface_t* document);

  cairo_surface_t* surfaceOf(const DRImage& image);
  // The font itself where it passes the check with these glyphs, else one made of its outlines. May be null.
  cairo_font_face_t* faceOf(const DRFont& font, std::span<const cairo_glyph_t> glyphs);
  cairo_font_face_t* unseenFaceOf(const DRFont& font);

 private:
  struct Font {
    TPLRef<const DRFont> font;
    CairoFontFace outlines, unseen;
  };
  Font& find(const DRFont& font);

  std::unordered_map<const DRImage*, CairoSurface> fImages;  // a surface keeps its image
  std::deque<Font> fFonts;
  std::unordered_map<uint64_t, Font*> fFontsByToken;  // programs may make the same font anew for each page
};
