#include "platform/tracery/DRContextText.h"

#include <algorithm>
#include <cmath>

#include "platform/plinth/PLString.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRPainting.h"
#include "platform/tracery/DocumentText.h"
#include "platform/tracery/EmbeddedFont.h"

namespace {
// Cairo drops text that is fully transparent from a document; this much of it stays, unseen.
constexpr DRFloat kInvisible = 1 / 255.0;

// From somewhere above this size on FreeType refuses, and the smaller text of the font is lost with it.
constexpr DRFloat kLargestText = 10000;
}  // namespace

cairo_font_face_t* DRContext::embedded(const DRFont* font) {
  for (const auto& [known, face] : fFonts) {
    if (known == font) return face.get();
  }
  CairoFontFace face;
  if (!font) {
    face = MakeUnseenFont();
  } else if (font->parserFont) {
    face = MakeEmbeddedFont(*font->parserFont);
  }
  return fFonts.emplace_back(PLShare(font), std::move(face)).second.get();
}

void DRContext::showInTextSpace(const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                                const DRTextRecord* text) {
  fOrigins.clear();
  for (PLIndex i = 0; i < count; ++i) fOrigins.push_back(DRTransformed(positions[i], textMatrix));
  show(glyphs, fOrigins.data(), count, text);
}

void DRContext::showFromTextPosition(const uint16_t* glyphs, const DRSize* advances, PLIndex count) {
  fOrigins.clear();
  DRPoint pen{textMatrix.tx, textMatrix.ty};
  for (PLIndex i = 0; i < count; ++i) {
    fOrigins.push_back(pen);
    pen = {pen.x + advances[i].width, pen.y + advances[i].height};
  }
  show(glyphs, fOrigins.data(), count, nullptr);
  textMatrix.tx = pen.x;
  textMatrix.ty = pen.y;
}

void DRContext::show(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                     const DRTextRecord* text) {
  if (!state.font || count <= 0) return;
  const DRPainting whole(*this);  // one shadow for the fill and the stroke
  if (!whole) return;
  const bool fills = state.textMode != DRTextDrawingMode::Stroke;
  const bool strokes = state.textMode != DRTextDrawingMode::Fill;
  const bool filled = type == DRContextType::PDF && showText(glyphs, origins, count, text, fills);
  if (filled && !strokes) return;

  // All glyphs are one shape, so that they do not show through each other where they overlap.
  const DRFloat scale = state.fontSize / DRFontGetUnitsPerEm(state.font);
  DRAffineTransform matrix = DRAffineTransformScale(textMatrix, scale, scale);
  fOutlines.clear();
  for (PLIndex i = 0; i < count; ++i) {
    matrix.tx = origins[i].x;
    matrix.ty = origins[i].y;
    DRFontAddGlyphPath(state.font, glyphs[i], matrix, fOutlines);
  }
  if (fills && !filled) fill(fOutlines);
  if (strokes) stroke(fOutlines);
}

bool DRContext::showText(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                         const DRTextRecord* text, bool visible) {
  const DRFloat size = state.fontSize;
  // Cairo's glyphs have their y axis down.
  const DRAffineTransform shape{
      size * textMatrix.a, size * textMatrix.b, -size * textMatrix.c, -size * textMatrix.d, 0, 0};
  const DRAffineTransform onPage = DRAffineTransformConcat(shape, toPixels());
  const DRFloat largest =
      std::max({std::abs(onPage.a), std::abs(onPage.b), std::abs(onPage.c), std::abs(onPage.d)});
  if (!DRIsUsable(onPage) || largest > kLargestText) return false;

  // Pictures stand in the text as U+FFFC, or as glyphs without an outline.
  const bool picture =
      (text && text->string->view(text->range) == u"\uFFFC") || DRFontIsBitmapOnly(state.font);
  cairo_font_face_t* face = embedded(picture ? nullptr : state.font.get());
  if (!face) return false;
  const DocumentText content(state.font, glyphs, origins, count, text);
  const cairo_matrix_t matrix = DRCairoMatrix(toPixels());
  const CairoScaledFont font = SizedForGlyphs(face, DRCairoMatrix(shape), matrix, content.glyphs());
  if (!font) return false;

  // Where overlapping glyphs would show through each other, they are drawn opaque into a layer.
  const DRFloat alpha = visible && !picture ? state.fill->alpha * state.alpha : 0;
  const bool merged = state.drawBitmapRuns && alpha > kInvisible && alpha < 1;
  const DRFloat contextAlpha = state.alpha;
  if (merged) {
    state.alpha = alpha;
    beginLayer();
  }
  cairo_t* cr = cairo();
  const DRColor& color = *state.fill;
  cairo_set_source_rgba(cr, color.red, color.green, color.blue, merged ? 1 : std::max(alpha, kInvisible));
  cairo_set_matrix(cr, &matrix);
  cairo_set_scaled_font(cr, font.get());
  content.show(cr);
  cairo_identity_matrix(cr);
  if (merged) endLayer();
  state.alpha = contextAlpha;
  return true;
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
                                     PLIndex count) {
  context->showFromTextPosition(glyphs, advances, count);
}
