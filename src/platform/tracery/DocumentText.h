// Glyphs and their characters as a PDF file holds them.
#pragma once

#include <string>
#include <vector>

#include "platform/tracery/DRContextText.h"

constexpr uint16_t kDeletedGlyph = 0xFFFF;

struct DocumentText {
  // The blank glyph can carry characters that have no glyph of their own; 0 when the font has none.
  // Without a record cairo finds the characters by the font's own map.
  DocumentText(const uint16_t* glyphs, const DRPoint* origins, PLIndex count, const DRTextRecord* text,
               uint16_t blank);

  std::string utf8;
  std::vector<cairo_glyph_t> glyphs;
  std::vector<cairo_text_cluster_t> clusters;  // pieces of the text, each with the glyphs that stand for it

 private:
  int addGlyphs(const uint16_t* glyphIDs, const DRPoint* origins, PLIndex first, PLIndex end);
  void addCluster(std::u16string_view characters, int glyphCount);
};
