// The bounding boxes and control points of glyphs.
#include <algorithm>

#include "platform/facereader/FRFont.h"
#include "platform/facereader/FreeTypeFace.h"
#include "platform/facereader/GlyphMetrics.h"
#include "platform/facereader/GlyphOutline.h"
#include "platform/facereader/HeadTable.h"

namespace {

// From font units to ems, then as given.
DRAffineTransform FromUnits(const FRFont& font, const DRAffineTransform& transform) {
  // The translation is not divided, since it is added after the scaling and is already in the
  // target's units.
  const double em = font.face.unitsPerEm;
  return {transform.a / em, transform.b / em, transform.c / em, transform.d / em, transform.tx, transform.ty};
}

// The transform after a move by an offset in its own units.
DRAffineTransform MovedFirst(const DRAffineTransform& t, DRSize offset) {
  // The offset goes through the linear part before it joins the translation. With a = d = 0.012
  // and b = c = 0, an offset of (-500, -880) moves the result by (-6, -10.56).
  return {t.a,
          t.b,
          t.c,
          t.d,
          t.tx + t.a * offset.width + t.c * offset.height,
          t.ty + t.b * offset.width + t.d * offset.height};
}

// How high above the baseline a column's origin is. 'vmtx' tells how far it lies above the outline; without
// 'VVAR' that varies with the phantom points, which FreeType reads.
double OriginAboveOutline(const FRFont& font, uint16_t glyph, const DRRect& box) {
  const AdvanceTable& vertical = font.metrics().vertical;
  // The box's top edge plus the bearing: a box from -120 that is 820 high ends at 700, and a
  // bearing of 180 puts the origin at 880.
  if (vertical.varies() || font.isAtStandard())
    return box.origin.y + box.size.height + vertical.bearing(glyph);
  const auto face = font.freeType->lock();
  if (!face || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_IGNORE_TRANSFORM)) return 0;
  // The outline's top above the baseline plus its distance below the vertical origin. Both come
  // from the same unscaled load, so they fit the font's current coordinates.
  return double(face->glyph->metrics.horiBearingY + face->glyph->metrics.vertBearingY);
}

}  // namespace

DRSize FRFontGetVerticalOffset(const FRFont* font, uint16_t glyph) {
  if (!font || glyph >= font->face.glyphCount) return {};
  double width = 0;
  FRFontGetGlyphIdealAdvanceWidths(font, &glyph, &width, 1);
  const GlyphMetrics& metrics = font->metrics();
  // The sources are tried from the most direct to the roughest: a stated origin, the vertical
  // metrics together with the outline, then the ascent of the line. A glyph without height, such
  // as a space, has no outline to measure from and ends at the ascent.
  if (const auto origin = metrics.verticalOrigin(glyph)) return {-width / 2, -*origin};
  if (!metrics.vertical.empty()) {
    const DRRect box = GlyphOutlineBounds(*font, glyph);
    if (box.size.height > 0) return {-width / 2, -OriginAboveOutline(*font, glyph, box)};
  }
  return {-width / 2, -double(font->table(Tag("hhea")).header<LineHeader>().ascent)};
}

DRRect FRFontGetGlyphIdealBounds(const FRFont* font, uint16_t glyph) {
  return font ? GlyphOutlineBounds(*font, glyph) : DRRect{};
}

DRRect FRFontGetGlyphIdealVerticalBounds(const FRFont* font, uint16_t glyph) {
  return font ? GlyphOutlineBounds(*font, glyph, MovedFirst({}, FRFontGetVerticalOffset(font, glyph)))
              : DRRect{};
}

DRRect FRFontGetGlyphDeviceBounds(const FRFont* font, DRAffineTransform transform, uint16_t glyph) {
  return font ? GlyphOutlineBounds(*font, glyph, FromUnits(*font, transform)) : DRRect{};
}

DRRect FRFontGetGlyphDeviceVerticalBounds(const FRFont* font, DRAffineTransform transform, uint16_t glyph) {
  if (!font) return {};
  // The offset is in font units, so it must be moved through the transform that already contains
  // the division by the em. Applied to the caller's transform it would count as ems.
  return GlyphOutlineBounds(*font, glyph,
                            MovedFirst(FromUnits(*font, transform), FRFontGetVerticalOffset(font, glyph)));
}

PLIndex FRFontGetControlPoints(const FRFont* font, uint16_t glyph, DRPoint* points, PLIndex capacity) {
  if (!font || glyph >= font->face.glyphCount) return 0;
  const auto face = font->freeType->lock();
  if (!face || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_IGNORE_TRANSFORM)) return 0;
  const FT_Outline& outline = face->glyph->outline;
  const PLIndex count = std::max<PLIndex>(outline.n_points, 0);
  // With null points nothing is written, so a caller can ask for the count first and then provide
  // the room.
  for (PLIndex i = 0; points && i < std::min(count, capacity); ++i) {
    points[i] = {double(outline.points[i].x), double(outline.points[i].y)};
  }
  return count;
}
