// Glyphs and their characters as a PDF file holds them.
#pragma once

#include <string>
#include <vector>

#include "platform/tracery/DocumentResources.h"
#include "platform/tracery/TextPieces.h"

class DocumentText {
 public:
  // The em points along the line. Without a record the characters are those that the font maps to the glyphs.
  DocumentText(DocumentFont& font, DRPoint em, const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
               const DRTextRecord* record, const DRAffineTransform& toPixels);

  // Those that stand for no character. Many viewers would give them one all the same.
  const std::vector<PlacedGlyph>& glyphsWithoutText() const { return fWithoutText; }
  // The others, in pixels.
  const std::vector<cairo_glyph_t>& glyphs() const { return fGlyphs; }
  bool isWhitespace() const;
  void show(cairo_t* cr) const;

 private:
  void addCharactersOfFont(const uint16_t* glyphs, const DRPoint* origins, PLIndex count);
  void addRun(const std::vector<PlacedGlyph>& run, const DRTextRecord& text);
  std::vector<PlacedGlyph> placed(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                                  const DRTextRecord& text) const;
  DRPoint pointAt(double place, const PlacedGlyph& glyph) const;

  // Return how many can be shown.
  int addGlyph(uint16_t glyph, DRPoint origin);
  int addGlyphs(const TextPiece& piece, double smallestGap);
  int addEdge(double end, const PlacedGlyph& glyph);
  void addFromRightToLeft(const TextPiece& piece);
  void addSpace(DRPoint origin);
  void addCluster(std::u16string_view characters, int glyphCount);

  DocumentFont& fFont;
  const BlankGlyphs& fBlanks;
  const DRPoint fEm;
  const DRAffineTransform fToPixels;

  std::string fText;  // UTF-8
  std::vector<cairo_glyph_t> fGlyphs;
  std::vector<cairo_text_cluster_t> fClusters;  // pieces of the text, each with the glyphs that stand for it
  std::vector<PlacedGlyph> fWithoutText;
};
