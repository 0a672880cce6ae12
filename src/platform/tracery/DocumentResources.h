// The fonts and images that a document embeds, each once. Cairo writes them when the surface is finished,
// which for a program's own surface is after all contexts are gone, so they belong to the surface.
#pragma once

#include <deque>
#include <span>
#include <unordered_map>

#include "platform/tracery/BlankGlyphs.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRImage.h"
#include "platform/tracery/GlyphSamples.h"

class DocumentFont {
 public:
  explicit DocumentFont(const DRFont& font) : font(PLShare(&font)), blanks(font), samples(font) {}

  // The font itself where it passes the check with these glyphs, else one made of its outlines. May be null.
  cairo_font_face_t* faceFor(std::span<const cairo_glyph_t> glyphs);
  cairo_font_face_t* unseenFace();

  const TPLRef<const DRFont> font;
  const BlankGlyphs blanks;
  GlyphSamples samples;

 private:
  CairoFontFace fOutlines, fUnseen;
};

class DocumentResources {
 public:
  static DocumentResources& Of(cairo_surface_t* document);

  cairo_surface_t* surfaceOf(const DRImage& image);
  DocumentFont& fontOf(const DRFont& font);

 private:
  std::unordered_map<const DRImage*, CairoSurface> fImages;  // a surface keeps its image
  std::deque<DocumentFont> fFonts;
  std::unordered_map<uint64_t, DocumentFont*>
      fFontsByToken;  // programs may make the same font anew for each page
};
