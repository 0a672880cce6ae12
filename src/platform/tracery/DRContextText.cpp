#include "platform/tracery/DRContextText.h"

#include <cairo-ft.h>

#include <algorithm>

#include "platform/facereader/FreeTypeFace.h"
#include "platform/plinth/PLString.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRPainting.h"
#include "platform/tracery/DocumentText.h"

namespace {
// Cairo drops text that is fully transparent from a document; this much of it stays, unseen.
constexpr DRFloat kInvisible = 1 / 255.0;

// A face that only cairo touches, since cairo leaves its transform in it.
struct EmbeddedFace {
  explicit EmbeddedFace(const FRFont& font)
      : font(PLShare(&font)), face(font.file->bytes, font.faceIndex, font.coordinates) {}

  TPLRef<FRFont> font;  // keeps the bytes
  FreeTypeFace face;
};

CairoFontFace MakeCairoFace(const FRFont& font) {
  auto embedded = std::make_unique<EmbeddedFace>(font);
  const FT_Face face = embedded->face.lock();
  if (!face) return nullptr;
  CairoFontFace made(cairo_ft_font_face_create_for_ft_face(face, FT_LOAD_NO_HINTING));
  // Cairo may keep the font for later documents, so the face goes when cairo says so.
  static constinit cairo_user_data_key_t key{};
  const auto destroy = [](void* data) { delete static_cast<EmbeddedFace*>(data); };
  if (cairo_font_face_set_user_data(made.get(), &key, embedded.get(), destroy) != CAIRO_STATUS_SUCCESS)
    return nullptr;
  embedded.release();
  return made;
}
}  // namespace

cairo_font_face_t* DRContext::embedded(const DRFont& font) {
  for (const auto& [known, face] : fFonts) {
    if (known == &font) return face.get();
  }
  CairoFontFace face = font.parserFont ? MakeCairoFace(*font.parserFont) : nullptr;
  return fFonts.emplace_back(PLShare(&font), std::move(face)).second.get();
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
  const bool document = type == DRContextType::PDF;
  if (document) showText(glyphs, origins, count, text, fills);
  if (document && !strokes) return;

  // All glyphs are one shape, so that they do not show through each other where they overlap.
  const DRFloat scale = state.fontSize / DRFontGetUnitsPerEm(state.font);
  DRAffineTransform matrix = DRAffineTransformScale(textMatrix, scale, scale);
  fOutlines.clear();
  for (PLIndex i = 0; i < count; ++i) {
    matrix.tx = origins[i].x;
    matrix.ty = origins[i].y;
    DRFontAddGlyphPath(state.font, glyphs[i], matrix, fOutlines);
  }
  if (fills && !document) fill(fOutlines);
  if (strokes) stroke(fOutlines);
}

void DRContext::showText(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                         const DRTextRecord* text, bool visible) {
  const DRFloat size = state.fontSize;
  // Cairo's glyphs have their y axis down.
  const DRAffineTransform shape{
      size * textMatrix.a, size * textMatrix.b, -size * textMatrix.c, -size * textMatrix.d, 0, 0};
  cairo_font_face_t* face = embedded(*state.font);
  if (!face || !DRIsUsable(shape)) return;

  // The place of an image in the text is a blank glyph, and cairo drops text without ink.
  const bool objectPlace = text && text->string->view(text->range) == u"\uFFFC";
  uint16_t stop = 0, blanks[2] = {};
  if (objectPlace) {
    DRFontGetGlyphsForUnichars(state.font, u".", &stop, 1);
    glyphs = &stop;
    count = 1;
  }
  DRFontGetGlyphsForUnichars(state.font, u"\u200C ", blanks, 2);  // best one without width
  const DocumentText content(glyphs, origins, count, text, blanks[0] ? blanks[0] : blanks[1]);

  // Where overlapping glyphs would show through each other, they are drawn opaque into a layer.
  const DRFloat alpha = visible && !objectPlace ? state.fill->alpha * state.alpha : 0;
  const bool merged = state.drawBitmapRuns && alpha > kInvisible && alpha < 1;
  const DRFloat contextAlpha = state.alpha;
  if (merged) {
    state.alpha = alpha;
    beginLayer();
  }
  cairo_t* cr = cairo();
  const cairo_matrix_t pixels = DRCairoMatrix(toPixels()), fontMatrix = DRCairoMatrix(shape);
  cairo_set_matrix(cr, &pixels);
  cairo_set_source_rgba(cr, state.fill->red, state.fill->green, state.fill->blue,
                        merged ? 1 : std::max(alpha, kInvisible));
  cairo_set_font_face(cr, face);
  cairo_set_font_matrix(cr, &fontMatrix);
  if (text) {
    cairo_show_text_glyphs(cr, content.utf8.data(), int(content.utf8.size()), content.glyphs.data(),
                           int(content.glyphs.size()), content.clusters.data(), int(content.clusters.size()),
                           {});
  } else {
    cairo_show_glyphs(cr, content.glyphs.data(), int(content.glyphs.size()));
  }
  cairo_identity_matrix(cr);
  if (merged) endLayer();
  state.alpha = contextAlpha;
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
