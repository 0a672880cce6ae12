#include "platform/tracery/DRContextText.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRPainting.h"
#include "platform/tracery/DocumentResources.h"
#include "platform/tracery/DocumentText.h"
#include "platform/tracery/EmbeddedFont.h"

namespace {
// Cairo drops text that is fully transparent from a document; this much of it stays, unseen.
constexpr DRFloat kInvisible = 1 / 255.0;

// From somewhere above this size on FreeType refuses, and the smaller text of the font is lost with it.
constexpr DRFloat kLargestText = 10000;

}  // namespace

void DRContext::showInTextSpace(const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                                const DRTextRecord* text) {
  fOrigins.clear();
  fOrigins.reserve(size_t(count));
  for (PLIndex i = 0; i < count; ++i) fOrigins.push_back(DRTransformed(positions[i], textMatrix));
  show(glyphs, fOrigins.data(), count, text);
}

void DRContext::showFromTextPosition(const uint16_t* glyphs, const DRSize* advances, PLIndex count,
                                     const DRTextRecord* text) {
  fOrigins.clear();
  fOrigins.reserve(size_t(count));
  DRPoint pen{textMatrix.tx, textMatrix.ty};
  for (PLIndex i = 0; i < count; ++i) {
    fOrigins.push_back(pen);
    pen = {pen.x + advances[i].width, pen.y + advances[i].height};
  }
  show(glyphs, fOrigins.data(), count, text);
  textMatrix.tx = pen.x;
  textMatrix.ty = pen.y;
}

void DRContext::show(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                     const DRTextRecord* text) {
  if (!state.font || count <= 0) return;
  const bool fills = state.textMode != DRTextDrawingMode::Stroke;
  const bool strokes = state.textMode != DRTextDrawingMode::Fill;
  if (const PixelCanvas* const pixels = strokes ? nullptr : canvas()) {
    if (const auto coverage = coverageOf(glyphs, origins, count, pixels->clip()))
      return pixels->fill(*coverage, *state.fill, state.alpha);
  }
  const DRPainting whole(*this);  // one shadow for the fill and the stroke
  if (!whole) return;
  const auto showInPixels = [&](const DRColor& color, DRFloat pen) {
    const auto coverage = coverageOf(glyphs, origins, count, whole->clipBox(), pen);
    if (coverage && !coverage->box.isEmpty()) whole.mask(*coverage, color);
    return bool(coverage);
  };
  const bool filled = type == DRContextType::PDF
                          ? state.keepsText && showText(glyphs, origins, count, text, fills)
                          : fills && showInPixels(*state.fill, 0);
  if (filled && !strokes) return;
  if (type != DRContextType::PDF && filled == fills) {
    const DRFloat pen = roundPen(whole);
    if (pen > 0 && showInPixels(*state.stroke, pen)) return;
  }

  // All glyphs are one shape, so that they do not show through each other where they overlap.
  fOutlines.clear();
  for (PLIndex i = 0; i < count; ++i) addOutline(glyphs[i], origins[i]);
  if (fills && !filled) fill(fOutlines);
  if (strokes) stroke(fOutlines, true);
}

void DRContext::addOutline(uint16_t glyph, DRPoint origin) {
  const DRFloat scale = state.fontSize / DRFontGetUnitsPerEm(state.font);
  DRAffineTransform matrix = DRAffineTransformScale(textMatrix, scale, scale);
  matrix.tx = origin.x;
  matrix.ty = origin.y;
  DRFontAddGlyphPath(state.font, glyph, matrix, fOutlines);
}

std::optional<CoverageBuffer> DRContext::coverageOf(const uint16_t* glyphs, const DRPoint* origins,
                                                    PLIndex count, const PixelBox& clip, DRFloat pen) {
  if (!state.antialias || !state.font->parserFont) return std::nullopt;
  const DRAffineTransform pixels = toPixels();
  const DRFloat scale = state.fontSize / DRFontGetUnitsPerEm(state.font);
  const DRAffineTransform shape =
      DRAffineTransformConcat(DRAffineTransformScale(textMatrix, scale, scale), pixels);
  do {
    fMask.begin(*state.font, shape, pen, state.quantizesGlyphs, clip);
    for (PLIndex i = 0; i < count; ++i) fMask.add(glyphs[i], DRTransformed(origins[i], pixels));
  } while (fMask.mustBeginAgain());
  return fMask.finish();
}

DRFloat DRContext::roundPen(cairo_t* cairo) const {
  const cairo_line_join_t join = cairo_get_line_join(cairo);
  if (!state.dashes.empty() || (join != CAIRO_LINE_JOIN_MITER && join != CAIRO_LINE_JOIN_ROUND)) return 0;
  const DRAffineTransform m = toPixels();
  const DRFloat x = std::hypot(m.a, m.b), y = std::hypot(m.c, m.d);
  const bool isRound = std::abs(x - y) <= x * 1e-3 && std::abs(m.a * m.c + m.b * m.d) <= x * y * 1e-3;
  return isRound ? state.lineWidth * x : 0;
}

bool DRContext::showText(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                         const DRTextRecord* text, bool visible) {
  if (!state.font->parserFont) return false;
  const DRFloat height = state.fontSize;
  const DRAffineTransform shape{
      // cairo's glyphs have their y axis down
      height * textMatrix.a, height * textMatrix.b, -height * textMatrix.c, -height * textMatrix.d, 0, 0};
  const DRAffineTransform pixels = toPixels();
  DRAffineTransform onPage = DRAffineTransformConcat(shape, pixels);
  onPage.tx = onPage.ty = 0;
  const DRFloat largest =
      std::max({std::abs(onPage.a), std::abs(onPage.b), std::abs(onPage.c), std::abs(onPage.d)});
  if (!DRIsUsable(onPage) || largest > kLargestText) return false;

  const DRPoint em{height * textMatrix.a, height * textMatrix.b};
  DocumentFont& inDocument = resources().fontOf(*state.font);
  const DocumentText content(inDocument, em, glyphs, origins, count, text, pixels);
  if (content.glyphs().empty()) return false;
  const auto sized = [&](cairo_font_face_t* face) {
    return SizedForGlyphs(face, DRCairoMatrix(onPage), content.glyphs());
  };
  auto [font, hasInk] = sized(inDocument.faceFor(content.glyphs()));
  const bool isUnseen = font && !hasInk && !content.isWhitespace();
  if (isUnseen) font = sized(inDocument.unseenFace()).font;
  if (!font) return false;
  // Viewers have the space from the run before, or see the gap. Cairo drops it too, but only on whole points.
  if (text && !hasInk && !isUnseen && content.glyphsWithoutText().empty()) return true;

  const DRFloat alpha = visible && !isUnseen ? state.fill->alpha * state.alpha : 0;
  if (state.drawBitmapRuns && alpha > kInvisible && alpha < 1) {
    // Overlapping glyphs would show through each other, so they are drawn opaque into a layer.
    const DRFloat contextAlpha = std::exchange(state.alpha, alpha);
    beginLayer();
    paintText(content, font.get(), 1);
    endLayer();
    state.alpha = contextAlpha;
  } else {
    paintText(content, font.get(), std::max(alpha, kInvisible));
  }
  cairo_surface_t* const document = cairo_get_target(fLayers[0].cairo.get());
  const cairo_glyph_t& middle = content.glyphs()[content.glyphs().size() / 2];
  inDocument.samples.show(document, {middle.x, middle.y});
  if (visible && !content.glyphsWithoutText().empty()) {
    fOutlines.clear();
    for (const auto& glyph : content.glyphsWithoutText()) addOutline(glyph.id, glyph.origin);
    fill(fOutlines);
  }
  return true;
}

void DRContext::paintText(const DocumentText& content, cairo_scaled_font_t* font, DRFloat alpha) {
  const Access cr(*this);
  cairo_set_scaled_font(cr, font);
  cairo_set_source_rgba(cr, 0, 0, 0, kInvisible);
  ShowGauge(cr, font, content.glyphs());
  cairo_set_source_rgba(cr, state.fill->red, state.fill->green, state.fill->blue, alpha);
  content.show(cr);
}

void DRContextShowGlyphsAtPositions(DRContextRef context, const uint16_t* glyphs, const DRPoint* positions,
                                    PLIndex count) {
  context->showInTextSpace(glyphs, positions, count, nullptr);
}

void DRContextShowGlyphsAtPositionsWithString(DRContextRef context, const uint16_t* glyphs,
                                              const DRPoint* positions, PLIndex count,
                                              const DRTextRecord& text) {
  context->showInTextSpace(glyphs, positions, count, &text);
}

void DRContextShowGlyphsWithAdvances(DRContextRef context, const uint16_t* glyphs, const DRSize* advances,
                                     PLIndex count, const DRTextRecord* text) {
  context->showFromTextPosition(glyphs, advances, count, text);
}
