#include "platform/tracery/GlyphSamples.h"

#include <quillet/QLGlyphStorage.h>

#include <algorithm>
#include <functional>
#include <iterator>

#include "platform/tracery/DocumentCharacters.h"
#include "platform/tracery/EmbeddedFont.h"

namespace {
// In ems. A pattern has the samples at its left, and fills a corner of the page with its right half, which is
// empty: so they lie beside the page. Viewers don't read the text of patterns, or not out there.
constexpr cairo_rectangle_t kPattern{-8, 0, 16, 2};
constexpr double kLeft = -5, kBaseline = 1;
}  // namespace

void GlyphSamples::noteAlone(uint16_t glyph) {
  if (glyph >= fShown.size()) fShown.resize(size_t(glyph) + 1);
  fShown[glyph] = true;
}

// Cairo finds the characters that the font maps to a glyph by itself.
bool GlyphSamples::isKnown(uint16_t glyph) const {
  return (glyph < fShown.size() && fShown[glyph]) ||
         !fFont.parserFont->face.glyphCharacters().of(glyph).empty();
}

void GlyphSamples::add(const TextPiece& piece) {
  const auto isNew = [this](const PlacedGlyph& glyph) {
    return glyph.id != kQLDeletedGlyph && !isKnown(glyph.id);
  };
  if (std::ranges::none_of(piece.glyphs, isNew)) return;
  std::vector<PlacedGlyph> shown;
  std::ranges::copy_if(piece.glyphs, std::back_inserter(shown),
                       [](const PlacedGlyph& glyph) { return glyph.id != kQLDeletedGlyph; });
  // Where some come before their time, nobody knows which characters are whose.
  const bool isInOrder =
      std::ranges::adjacent_find(shown, std::greater_equal(), &PlacedGlyph::character) == shown.end();
  if (shown.size() < 2 || !isInOrder) return;
  const PLIndex length = PLIndex(piece.characters.size());
  const auto firstOf = [&](size_t i) {
    if (i == 0) return size_t(0);
    return i < shown.size() ? size_t(std::clamp(shown[i].character - piece.start, PLIndex(0), length))
                            : size_t(length);
  };
  for (size_t i = 0; i < shown.size(); ++i) {
    if (!isNew(shown[i])) continue;
    const size_t before = fText.size();
    AppendForDocument(piece.characters.substr(firstOf(i), firstOf(i + 1) - firstOf(i)), fText);
    if (fText.size() == before) continue;
    fGlyphs.push_back({shown[i].id, kLeft, kBaseline});
    fClusters.push_back({int(fText.size() - before), 1});
    noteAlone(shown[i].id);
  }
}

void GlyphSamples::show(cairo_surface_t* document, cairo_font_face_t* face) {
  if (fGlyphs.empty()) return;
  // Cairo writes a Type 3 font for each size, and can't do so for a pattern.
  const bool isEmbedded = cairo_font_face_get_type(face) != CAIRO_FONT_TYPE_USER;
  if (isEmbedded && cairo_surface_get_type(document) == CAIRO_SURFACE_TYPE_PDF) paint(document, face);
  fText.clear();
  fGlyphs.clear();
  fClusters.clear();
}

void GlyphSamples::paint(cairo_surface_t* document, cairo_font_face_t* face) const {
  const CairoScaledFont font = SizedForGlyphs(face, {1, 0, 0, 1, 0, 0}, fGlyphs).font;
  if (!font) return;
  const CairoSurface pattern(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &kPattern));
  const CairoContext samples(cairo_create(pattern.get())), page(cairo_create(document));
  cairo_set_scaled_font(samples.get(), font.get());
  cairo_show_text_glyphs(samples.get(), fText.data(), int(fText.size()), fGlyphs.data(), int(fGlyphs.size()),
                         fClusters.data(), int(fClusters.size()), {});
  cairo_set_source_surface(page.get(), pattern.get(), 0, 0);
  cairo_pattern_set_extend(cairo_get_source(page.get()), CAIRO_EXTEND_REPEAT);
  cairo_rectangle(page.get(), 0, 0, 1, 1);
  cairo_fill(page.get());
}
