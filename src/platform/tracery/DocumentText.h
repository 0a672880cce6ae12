// Glyphs and their characters as a PDF file holds them.
#pragma once

#include <string>
#include <vector>

#include "platform/tracery/DRContextText.h"

constexpr uint16_t kDeletedGlyph = 0xFFFF;

class DocumentText {
 public:
  // The em points along the line. Without a record the characters are those that the font maps to the glyphs.
  DocumentText(const DRFont* font, DRPoint em, const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
               const DRTextRecord* record, const DRAffineTransform& toPixels);

  // In pixels.
  const std::vector<cairo_glyph_t>& glyphs() const { return fGlyphs; }
  bool isWhitespace() const;
  void show(cairo_t* cr) const;

 private:
  int addGlyphs(const uint16_t* glyphs, const DRPoint* origins, PLIndex first, PLIndex end);
  void addFromRightToLeft(std::u16string_view characters, const uint16_t* glyphs, const DRPoint* origins,
                          PLIndex first, PLIndex end);
  void addCluster(std::u16string_view characters, int glyphCount);

  const DRFont* const fFont;
  const DRPoint fEm;
  const DRAffineTransform fToPixels;
  uint16_t fBlank = 0;

  std::vector<char> fText;  // UTF-8
  std::vector<cairo_glyph_t> fGlyphs;
  std::vector<cairo_text_cluster_t> fClusters;  // pieces of the text, each with the glyphs that stand for it
};
