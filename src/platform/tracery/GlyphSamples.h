// Shows glyphs of a font alone, where nobody sees them. Many viewers ignore ActualText and go by the
// ToUnicode map of the font, which cairo fills from where a glyph first stands alone in its cluster. Some
// never do: the tones of Thai, or small capitals in spaced words.
#pragma once

#include <string>
#include <unordered_set>
#include <vector>

#include "platform/tracery/Cairo.h"
#include "platform/tracery/TextPieces.h"

class GlyphSamples {
 public:
  explicit GlyphSamples(const DRFont& font) : fFont(font) {}

  // Takes those glyphs of a piece whose characters the document doesn't know.
  void add(const TextPiece& piece);
  // What was added since the last time, unless the place is beside the page. It lies in the text that was
  // drawn: the area of a link, which cairo takes from all that is drawn within it, must not grow.
  void show(cairo_surface_t* document, DRPoint place);

 private:
  bool isKnown(uint16_t glyph) const;
  void paint(cairo_surface_t* document, cairo_font_face_t* face, DRPoint place) const;

  const DRFont& fFont;
  std::unordered_set<uint16_t> fShown;
  std::string fText;
  std::vector<cairo_glyph_t> fGlyphs;
  std::vector<cairo_text_cluster_t> fClusters;
};
