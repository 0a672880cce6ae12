// Bounding boxes and outlines of a font's glyphs.
#include "platform/facereader/GlyphOutline.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRPath.h"

namespace {

// Feeds an outline into a path, transforming points on the way and adding the closes between
// contours itself.
class PathSink final : public GlyphOutlineSink {
 public:
  PathSink(DRPath& path, const DRAffineTransform& transform) : fPath(path), fTransform(transform) {}

  // A new contour means the previous one is finished, so it is closed first. The last contour has
  // no move after it, which is why DRFontAddGlyphPath calls close() once more.
  void move(DRPoint to) override {
    close();
    fPath.move(mapped(to));
  }
  void line(DRPoint to) override { fPath.line(mapped(to)); }
  void quad(DRPoint control, DRPoint to) override { fPath.quad(mapped(control), mapped(to)); }
  void cubic(DRPoint control1, DRPoint control2, DRPoint to) override {
    fPath.cubic(mapped(control1), mapped(control2), mapped(to));
  }
  void close() {
    if (!fPath.elements().empty()) fPath.close();
  }

 private:
  DRPoint mapped(DRPoint point) const { return DRTransformed(point, fTransform); }

  DRPath& fPath;
  const DRAffineTransform fTransform;
};

}  // namespace

// False only means that there is no parser font. Null arrays or a count of zero still give true,
// with nothing written.
bool DRFontGetGlyphBBoxes(const DRFont* font, const uint16_t* glyphs, PLIndex count, DRRect* boxes) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return false;
  for (PLIndex i = 0; glyphs && boxes && i < count; ++i)
    boxes[i] = FRFontGetGlyphIdealBounds(parserFont, glyphs[i]);
  return true;
}

// Appends to the path without clearing it. On failure, whatever the visit had already added stays
// there.
bool DRFontAddGlyphPath(const DRFont* font, uint16_t glyph, const DRAffineTransform& matrix, DRPath& path) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return false;
  PathSink sink(path, matrix);
  if (!VisitGlyphOutline(*parserFont, glyph, sink)) return false;
  sink.close();
  return true;
}

// A null matrix stands for the identity. On failure the half-built path is dropped and null
// returned.
TPLRef<DRPath> DRFontCreateGlyphPath(const DRFont* font, uint16_t glyph, const DRAffineTransform* matrix) {
  auto path = PLMake<DRPath>();
  return DRFontAddGlyphPath(font, glyph, matrix ? *matrix : DRAffineTransformIdentity, *path) ? path
                                                                                              : nullptr;
}
