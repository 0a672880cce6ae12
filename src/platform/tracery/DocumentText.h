// Glyphs and their characters as a PDF file holds them.
#pragma once

#include <string>
#include <vector>

#include "platform/tracery/DRContextText.h"

constexpr uint16_t kDeletedGlyph = 0xFFFF;

class DocumentText {
 public:
  // Without a record the characters are those that the font maps to the glyphs.
  DocumentText(const DRFont* font, const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
               const DRTextRecord* record);

  const std::vector<cairo_glyph_t>& glyphs() const { return fGlyphs; }
  void show(cairo_t* cr) const;

 private:
  int addGlyphs(const uint16_t* glyphs, const DRPoint* origins, PLIndex first, PLIndex end);
  void addCharactersAfterFirst(std::u16string& characters, uint16_t blank, DRPoint origin);
  void addCluster(std::u16string_view characters, int glyphCount);

  std::string fText;
  std::vector<cairo_glyph_t> fGlyphs;
  std::vector<cairo_text_cluster_t> fClusters;  // pieces of the text, each with the glyphs that stand for it
};
