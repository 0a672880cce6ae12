// Glyphs and their characters as a PDF file holds them.
#pragma once

#include <quillet/QLGlyphStorage.h>

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/tracery/DRContextText.h"

class DocumentText {
 public:
  // The em points along the line. Without a record the characters are those that the font maps to the glyphs.
  DocumentText(const DRFont* font, DRPoint em, const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
               const DRTextRecord* record, const DRAffineTransform& toPixels);

  struct PlacedGlyph {
    uint16_t id;
    DRPoint origin;
    double begin, end;  // along the line, in ems
  };
  // Those that stand for no character. Many viewers would give them one all the same.
  const std::vector<PlacedGlyph>& glyphsWithoutText() const { return fWithoutText; }
  // The others, in pixels.
  const std::vector<cairo_glyph_t>& glyphs() const { return fGlyphs; }
  bool isWhitespace() const;
  void show(cairo_t* cr) const;

 private:
  // Glyphs that belong together, from left to right, and their characters.
  struct Piece {
    std::u16string_view characters;
    std::span<const PlacedGlyph> glyphs;
    const PlacedGlyph* letter = nullptr;  // at which the others stand
    double end = 0;                       // of the glyph that reaches farthest
    double lastEnd = 0;                   // of the last glyph, where viewers take the piece to end
    std::optional<double> next = {};      // where the word goes on
    std::optional<double> before = {};    // where the word's last piece ends, if a gap follows that
  };
  std::vector<PlacedGlyph> placed(const uint16_t* glyphs, const DRPoint* origins, PLIndex count) const;
  std::vector<Piece> piecesOf(std::span<const PlacedGlyph> run, const uint16_t* glyphs,
                              const DRTextRecord& text) const;
  static bool hasOneGlyph(const Piece& piece);  // but for deleted ones
  bool needsCharacters(const Piece& piece) const;
  DRPoint pointAt(double place, const PlacedGlyph& glyph) const;

  // Return how many can be shown.
  int addGlyph(uint16_t glyph, DRPoint origin);
  int addGlyphs(const Piece& piece);
  void addFromRightToLeft(const Piece& piece);
  void addCluster(std::u16string_view characters, int glyphCount);

  const DRFont* const fFont;
  const DRPoint fEm;
  const DRAffineTransform fToPixels;
  uint16_t fBlank = 0, fSpace = 0;  // 0 where there is none

  std::vector<char> fText;  // UTF-8
  std::vector<cairo_glyph_t> fGlyphs;
  std::vector<cairo_text_cluster_t> fClusters;  // pieces of the text, each with the glyphs that stand for it
  std::vector<PlacedGlyph> fWithoutText;
};
