// The bounding boxes and outlines of a font's glyphs, in points.
#include <quillet/QLFont.h>

#include "faces/tables/COLR.h"
#include "fonts/GlyphBoxes.h"
#include "fonts/TFont.h"
#include "fonts/images/TDRImageData.h"
#include "fonts/images/TGlyphImages.h"
#include "platform/vecglyph/VecglyphTable.h"

namespace {

// Takes (x, y) to (-y, x): a box that lies along the x axis stands along the y axis afterwards.
constexpr DRAffineTransform kRotateLeftTransform{0, 1, -1, 0, 0, 0};

DRAffineTransform WithoutTranslation(const DRAffineTransform& t) { return {t.a, t.b, t.c, t.d, 0, 0}; }

}  // namespace

// The first box that isn't empty replaces the start value instead of being joined to it, since a
// union with an empty box at the origin could stretch the result to that point. When all boxes are
// empty the last one comes back, and with a count of 0 a default DRRect.
DRRect UnionOfBoxes(const DRRect* boxes, long count) {
  DRRect all;
  for (long i = 0; i < count; ++i) {
    if (DRRectIsEmpty(all)) {
      all = boxes[i];
    } else if (!DRRectIsEmpty(boxes[i])) {
      all = DRRectUnion(all, boxes[i]);
    }
  }
  return all;
}

// Without the font's matrix. None for a glyph that is drawn as its outline.
static std::optional<DRRect> BoundsOfArtwork(const TFont& font, uint16_t glyph) {
  // Tried in order: SVG document, glyph image, COLR layers. A glyph without a recording goes on to
  // the next kind.
  const VecglyphTable* const documents = font.ensureSVGTableObject();
  if (const auto recording = documents ? documents->createRecording(glyph) : nullptr)
    return recording->bounds();
  const TBaseFont& face = *font.GetBaseFont();
  // In points, but without the font's matrix, which GetBoundingBoxesForArtwork applies to the
  // finished box.
  const auto boundsOfOutline = [&](uint16_t shape) {
    DRRect box;
    DRFontGetGlyphBBoxes(face.GetInitializedGraphicsFont(), &shape, 1, &box);
    const double scale = font.GetScaleFactor();
    return DRRectApplyAffineTransform(box, {scale, 0, 0, scale, 0, 0});
  };
  if (const TGlyphImages* const images = font.GetGlyphImages()) {
    if (images->HasBearings()) return images->BoundsOfGlyph(glyph, font.GetEffectiveSize());
    const TDRImageData image(font, glyph, *images, 1, font.GetGlyphTranslate());
    if (!image.Image()) return {};
    // The outline's origin places the image, so it is measured even when the outline isn't drawn.
    // Emoji fonts of this kind skip that and place the image at the default origin.
    const DRRect outline = face.IsKestrelColorEmoji() ? DRRect() : boundsOfOutline(glyph);
    const DRRect boxes[] = {image.RectAt(outline.origin), outline};
    // The outline is second in the array, so a count of 1 leaves it out of the union.
    return UnionOfBoxes(boxes, images->DrawsOutlines() ? 2 : 1);
  }
  const auto colr = face.CopyTable(Tag("COLR"));
  const auto layers = LayerRecordsForGlyph(colr.get(), glyph);
  // A glyph without layers, or a font without palette colors, keeps the outline box that the
  // caller has already stored.
  if (layers.empty() || font.GetPaletteColors()->count() == 0) return {};
  TInlineVector<DRRect, 30> boxes;
  for (const COLRLayerRecord& layer : layers) boxes.push_back(boundsOfOutline(layer.glyph));
  return UnionOfBoxes(boxes.data(), long(boxes.size()));
}

// Those of glyphs that are no outlines. The matrix may be null.
void TFont::GetBoundingBoxesForArtwork(const DRAffineTransform* matrix, const uint16_t* glyphs, DRRect* boxes,
                                       long count, QLFontOrientation orientation) const {
  // Spares fonts with outlines alone the search for each glyph.
  if (!ensureSVGTableObject() && !GetGlyphImages() && !fBaseFont->HasTable(Tag("COLR"))) return;
  for (long i = 0; i < count; ++i) {
    const auto box = BoundsOfArtwork(*this, glyphs[i]);
    // Must run after the outline boxes are filled in: artwork overwrites its own entries here and
    // leaves the others as they are.
    if (!box) continue;
    boxes[i] = *box;
    DRSize translation;
    // The offset is the translation turned left like the box: (w, h) becomes (-h, w), so (-5, -8)
    // moves the box by (8, -5). When the font gives no translation, the box isn't rotated either.
    if (IsVertical(orientation) && GetUnscaledVerticalTranslationsForGlyphs(&glyphs[i], &translation, 1))
      boxes[i] = DRRectOffset(DRRectApplyAffineTransform(boxes[i], kRotateLeftTransform), -translation.height,
                              translation.width);
    // The boxes have their size already, so only the effective matrix follows, not the scaled one.
    boxes[i] = DRRectApplyAffineTransform(boxes[i], GetEffectiveMatrix());
    if (matrix) boxes[i] = DRRectApplyAffineTransform(boxes[i], *matrix);
  }
}

// Works in place: boxes first receives font units, then points. It must have room for count
// entries and can't be null when count is positive; MeasureInto sees to that for the public
// functions.
DRRect TFont::GetBoundingBoxesForGlyphs(const uint16_t* glyphs, DRRect* boxes, long count,
                                        QLFontOrientation orientation) const {
  if (count <= 0 || !DRFontGetGlyphBBoxes(fBaseFont->CopyGraphicsFont(), glyphs, count, boxes))
    return DRRectNull;
  DRAffineTransform matrix = GetScaledMatrix();
  if (IsVertical(orientation)) {
    auto translations = TInlineVector<DRSize, 30>(size_t(count));
    // On this return the boxes still hold font units, so a caller must look at the result before
    // using them.
    if (!GetUnscaledVerticalTranslationsForGlyphs(glyphs, translations.data(), count)) return DRRectNull;
    const double scale = GetScaleFactor();
    // Scales first, then rotates, because the translations are added to boxes that have their
    // size. With a scale of 0.01, a box from (0, 0) to (500, 700) becomes one from (-7, 0) to (0,
    // 5).
    const DRAffineTransform rotated =
        DRAffineTransformConcat({scale, 0, 0, scale, 0, 0}, kRotateLeftTransform);
    for (long i = 0; i < count; ++i) {
      const DRSize& translation = translations[size_t(i)];
      boxes[i] =
          DRRectOffset(DRRectApplyAffineTransform(boxes[i], rotated), -translation.height, translation.width);
    }
    // The scale is already in the rotated boxes; the scaled matrix would apply it twice.
    matrix = GetEffectiveMatrix();
  }
  // Added after the matrix, so the font's matrix neither scales nor slants the shift.
  const DRPoint shift = GetGlyphTranslate();
  for (long i = 0; i < count; ++i)
    boxes[i] = DRRectOffset(DRRectApplyAffineTransform(boxes[i], matrix), shift.x, shift.y);
  // Comes last, as it replaces the outline boxes of glyphs that have artwork. The union has to see
  // the replaced ones.
  GetBoundingBoxesForArtwork(nullptr, glyphs, boxes, count, orientation);
  return UnionOfBoxes(boxes, count);
}

// Measures through the parser font. The style picks ideal bounds, which are fetched untransformed
// and transformed here, or device bounds, for which the parser gets the transform itself. Without
// a parser font the boxes stay untouched and the result is null.
DRRect TFont::GetBoundingBoxesForGlyphs(const DRAffineTransform* matrix, uint32_t style,
                                        const uint16_t* glyphs, DRRect* boxes, long count,
                                        QLFontOrientation orientation) const {
  const FRFont* font = DRFontGetParserFont(fBaseFont->GetInitializedGraphicsFont());
  if (!font) return DRRectNull;
  const bool isIdeal = style & kQLRenderingStyleIdeal, vertical = IsVertical(orientation);
  const double size = GetEffectiveSize();
  // Ideal bounds need the scale from font units, while the device functions take a transform that
  // carries the full size.
  DRAffineTransform transform =
      isIdeal ? GetScaledMatrix() : DRAffineTransformConcat({size, 0, 0, size, 0, 0}, GetEffectiveMatrix());
  // The caller's matrix acts after the font's own. Its translation is dropped here, so it doesn't
  // move the outline boxes.
  if (matrix) transform = DRAffineTransformConcat(transform, WithoutTranslation(*matrix));
  // The rotation is put in front, so that it turns the glyph before size, font matrix and caller's
  // matrix act on it.
  if (vertical) transform = DRAffineTransformConcat(kRotateLeftTransform, transform);

  const auto boundsOf = [&](uint16_t glyph) {
    if (isIdeal) {
      return DRRectApplyAffineTransform(
          vertical ? FRFontGetGlyphIdealVerticalBounds(font, glyph) : FRFontGetGlyphIdealBounds(font, glyph),
          transform);
    }
    return vertical ? FRFontGetGlyphDeviceVerticalBounds(font, transform, glyph)
                    : FRFontGetGlyphDeviceBounds(font, transform, glyph);
  };
  const DRPoint shift = GetGlyphTranslate();
  for (long i = 0; i < count; ++i) boxes[i] = DRRectOffset(boundsOf(glyphs[i]), shift.x, shift.y);
  GetBoundingBoxesForArtwork(matrix, glyphs, boxes, count, orientation);
  return UnionOfBoxes(boxes, count);
}

// --- Outlines

// Glyphs that are images have no path, whatever outlines they have.
TPLRef<DRPath> TFont::CreatePathForGlyph(uint16_t glyph, const DRAffineTransform* matrix) const {
  // Callers must expect null, for a font without a face as well as for a color bitmap glyph.
  if (!fBaseFont || HasColorBitmapForGlyph(glyph)) return nullptr;
  const DRAffineTransform scaled = GetScaledMatrix();
  // The font's scaling comes first, so the caller's matrix works on points and not on font units.
  const DRAffineTransform transform = matrix ? DRAffineTransformConcat(scaled, *matrix) : scaled;
  return DRFontCreateGlyphPath(fBaseFont->CopyGraphicsFont(), glyph, &transform);
}

// A count that is 0, negative or larger than the glyph's number of points means all of them: of 12
// points, a count of 5 gives 5, and 0 or 20 gives 12. The first call passes no buffer and only
// asks for the number.
std::vector<DRPoint> TFont::GetControlPoints(uint16_t glyph, long count) const {
  const FRFont* font = DRFontGetParserFont(fBaseFont->GetInitializedGraphicsFont());
  const long all = FRFontGetControlPoints(font, glyph, nullptr, 0);
  std::vector<DRPoint> points(size_t(count > 0 && count < all ? count : all));
  FRFontGetControlPoints(font, glyph, points.data(), long(points.size()));
  const DRAffineTransform matrix = GetScaledMatrix();
  for (DRPoint& point : points) point = DRPointApplyAffineTransform(point, matrix);
  return points;
}

// Only the x coordinates, in points. An index past the last point gives 0, but a glyph without any
// points leaves positions as it was. All points are fetched because the indices may come in any
// order.
void TFont::GetControlPointPositions(uint16_t glyph, const uint16_t* indices, double* positions,
                                     long count) const {
  const std::vector<DRPoint> points = GetControlPoints(glyph, 0);
  if (points.empty()) return;
  for (long i = 0; i < count; ++i) positions[i] = indices[i] < points.size() ? points[indices[i]].x : 0;
}

// --- Public functions

namespace {

// Calls the function with the caller's boxes, or with others when there are none.
template <class Measure>
DRRect MeasureInto(DRRect* boxes, long count, const Measure& measure) {
  // With no glyphs the boxes may reach the function as null, so it must check the count before it
  // writes. The scratch boxes live only as long as the call.
  if (boxes || count <= 0) return measure(boxes);
  auto scratch = TInlineVector<DRRect, 30>(size_t(count));
  return measure(scratch.data());
}

}  // namespace

DRRect QLFontGetBoundingRectsForGlyphs(QLFontRef font, QLFontOrientation orientation, const uint16_t* glyphs,
                                       DRRect* rects, PLIndex count) {
  const TFont* own = FontWithFace(font);
  if (!own || !glyphs) return DRRectNull;
  return MeasureInto(rects, count, [&](DRRect* boxes) {
    return own->GetBoundingBoxesForGlyphs(glyphs, boxes, count, orientation);
  });
}

DRRect QLFontGetTransformedBoundingRectsForGlyphsAndStyle(QLFontRef font, QLFontOrientation orientation,
                                                          uint32_t style, const DRAffineTransform* matrix,
                                                          const uint16_t* glyphs, DRRect* rects,
                                                          PLIndex count) {
  const TFont* own = FontWithFace(font);
  if (!own || !glyphs) return DRRectNull;
  return MeasureInto(rects, count, [&](DRRect* boxes) {
    return own->GetBoundingBoxesForGlyphs(matrix, style, glyphs, boxes, count, orientation);
  });
}

DRRect QLFontGetOpticalBoundsForGlyphs(QLFontRef font, const uint16_t* glyphs, DRRect* rects, PLIndex count,
                                       uint64_t options) {
  const TFont* own = FontWithFace(font);
  // The count is checked here too, because MeasureInto would pass null boxes on for a count of 0.
  if (!own || !glyphs || count <= 0) return DRRectNull;
  return MeasureInto(rects, count, [&](DRRect* boxes) {
    return own->GetOpticalBoundsForGlyphs(glyphs, boxes, count, options);
  });
}
