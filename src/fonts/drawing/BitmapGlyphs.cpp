// Glyphs that are images in a bitmap strike.
#include "fonts/drawing/ArtworkPlacement.h"
#include "fonts/drawing/GlyphStages.h"
#include "fonts/images/TDRImageData.h"
#include "fonts/images/TGlyphImages.h"

void GlyphStages::DrawBitmapGlyphs(const GlyphSpan& glyphs, const TGlyphImages& images) const {
  // 'sbix' places an image from the corner of the glyph's outline; those of the emoji font have none that
  // counts.
  auto boxes = TInlineVector<DRRect, 30>(size_t(glyphs.count));
  const TBaseFont& face = *fFont.GetBaseFont();
  if (!images.HasBearings() && !face.IsKestrelColorEmoji() &&
      !DRFontGetGlyphBBoxes(face.GetInitializedGraphicsFont(), glyphs.glyphs, glyphs.count, boxes.data()))
    return;

  const ArtworkPlacement placement(fContext, fConfiguration);
  const double scale = fFont.GetScaleFactor(), contentsScale = GetContentsScale(fContext);
  const DRPoint translate = fFont.GetGlyphTranslate();
  const bool isKnockedOut = DRContextGetFillColorAsColor(fContext)->alpha == 0;
  ForEachInTextOrder(glyphs.count, [&](PLIndex i) {
    const TDRImageData image(fFont, glyphs.glyphs[i], images, contentsScale, translate);
    const DRPoint position = glyphs.positions[i], corner = boxes[size_t(i)].origin;
    if (image.Image() && !isKnockedOut)
      placement.DrawImage(fContext, image, {position.x + corner.x * scale, position.y + corner.y * scale});
    if (images.DrawsOutlines() || image.Image()) return;
    const DRAffineTransform matrix = DRContextGetTextMatrix(fContext);
    DRContextSetTextMatrix(fContext, DRAffineTransformTranslate(matrix, translate.x, translate.y));
    Show(glyphs.part({i, 1}));
    DRContextSetTextMatrix(fContext, matrix);
  });
}

// For outlines that are drawn over the images. The text position is not moved back.
void GlyphStages::MoveTextPositionToBitmapGlyphs() const {
  const DRPoint position = DRContextGetTextPosition(fContext), translate = fFont.GetGlyphTranslate();
  DRContextSetTextPosition(fContext, position.x + translate.x, position.y + translate.y);
}
