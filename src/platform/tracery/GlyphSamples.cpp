#include "platform/tracery/GlyphSamples.h"

#include <quillet/QLGlyphStorage.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "platform/tracery/DocumentCharacters.h"
#include "platform/tracery/EmbeddedFont.h"

namespace {
// In points. A tiling pattern has the samples at its left end, beside the page, where viewers read no text.
// Its right end is empty, and fills a dot within the text. The dot is on another level than the samples,
// since some viewers paint only the beginning of a wide tile, again and again.
constexpr double kTileLeft = -20, kLeft = -15, kHeight = 6, kBaseline = 3.5, kDot = 0.1;
}  // namespace

// Cairo finds the characters that the font maps to a glyph by itself.
bool GlyphSamples::isKnown(uint16_t glyph) const {
  return fShown.contains(glyph) || !fFont.parserFont->face.glyphCharacters().of(glyph).empty();
}

void GlyphSamples::add(const TextPiece& piece) {
  const auto isShown = [](const PlacedGlyph& glyph) { return glyph.id != kQLDeletedGlyph; };
  const auto isNew = [&](const PlacedGlyph& glyph) { return isShown(glyph) && !isKnown(glyph.id); };
  if (piece.hasOneGlyph() || std::ranges::none_of(piece.glyphs, isNew)) return;
  std::vector<PlacedGlyph> glyphs;
  std::ranges::copy_if(piece.glyphs, std::back_inserter(glyphs), isShown);
  // Where some come before their time, nobody knows which characters are whose.
  const bool isInOrder =
      std::ranges::adjacent_find(glyphs, std::greater_equal(), &PlacedGlyph::character) == glyphs.end();
  if (!isInOrder) return;
  const PLIndex length = PLIndex(piece.characters.size());
  PLIndex end = 0;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const PLIndex begin = end;
    end = i + 1 < glyphs.size() ? std::clamp(glyphs[i + 1].character - piece.start, begin, length) : length;
    const size_t before = fText.size();
    if (isNew(glyphs[i]))
      AppendForDocument(piece.characters.substr(size_t(begin), size_t(end - begin)), fText);
    if (fText.size() == before) continue;
    fGlyphs.push_back({glyphs[i].id, kLeft, kBaseline});
    fClusters.push_back({int(fText.size() - before), 1});
    fShown.insert(glyphs[i].id);
  }
}

static bool IsOnPage(DRPoint place, cairo_surface_t* document) {
  double left, top, right, bottom;
  cairo_clip_extents(CairoContext(cairo_create(document)).get(), &left, &top, &right, &bottom);
  return place.x >= left && place.x < right && place.y > top && place.y <= bottom;
}

void GlyphSamples::show(cairo_surface_t* document, DRPoint place) {
  if (fGlyphs.empty() || !IsOnPage(place, document)) return;
  // A Type 3 font would need its gauge first.
  cairo_font_face_t* const face = fFont.embedded().faceFor(fGlyphs);
  if (face && cairo_surface_get_type(document) == CAIRO_SURFACE_TYPE_PDF) paint(document, face, place);
  fText.clear();
  fGlyphs.clear();
  fClusters.clear();
}

void GlyphSamples::paint(cairo_surface_t* document, cairo_font_face_t* face, DRPoint place) const {
  const CairoScaledFont font = SizedForGlyphs(face, {1, 0, 0, 1, 0, 0}, fGlyphs).font;
  if (!font) return;
  const cairo_rectangle_t tile{kTileLeft, 0, std::ceil(place.x) - 2 * kTileLeft, kHeight};
  const CairoSurface pattern(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &tile));
  const CairoContext samples(cairo_create(pattern.get())), page(cairo_create(document));
  cairo_set_scaled_font(samples.get(), font.get());
  cairo_show_text_glyphs(samples.get(), fText.data(), int(fText.size()), fGlyphs.data(), int(fGlyphs.size()),
                         fClusters.data(), int(fClusters.size()), {});
  cairo_set_source_surface(page.get(), pattern.get(), 0, place.y - 2 * kDot);
  cairo_pattern_set_extend(cairo_get_source(page.get()), CAIRO_EXTEND_REPEAT);
  cairo_rectangle(page.get(), place.x, place.y, kDot, -kDot);
  cairo_fill(page.get());
}
