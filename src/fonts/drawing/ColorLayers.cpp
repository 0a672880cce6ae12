// Draws 'COLR' version 0 glyphs: layers of outline glyphs, each in a palette colour.
#include "faces/tables/COLR.h"
#include "fonts/drawing/ArtworkPlacement.h"
#include "fonts/drawing/GlyphStages.h"
#include "platform/tracery/DRPath.h"

namespace {

// The colour for a layer; null when the font has none.
const DRColor* ColorOf(const COLRLayerRecord& layer, const PLArray& palette, const DRColor* textColor) {
  if (layer.paletteIndex == COLRLayerRecord::kTextColor) return textColor;
  return layer.paletteIndex < palette.count() ? palette.at<DRColor>(layer.paletteIndex) : nullptr;
}

}  // namespace

void GlyphStages::DrawColorLayers(const GlyphSpan& glyphs, const PLData* colr, const PLArray& palette) const {
  const ArtworkPlacement placement(fContext, fConfiguration);
  const auto textColor = PLShare(DRContextGetFillColorAsColor(fContext));
  const double scale = fFont.GetScaleFactor();
  const auto font = fFont.GetBaseFont()->CopyGraphicsFont();
  DRPath outline;

  ForEachInTextOrder(glyphs.count, [&](PLIndex i) {
    const auto layers = LayerRecordsForGlyph(colr, glyphs.glyphs[i]);
    if (layers.empty()) return Show(glyphs.part({i, 1}));
    DRContextSaveGState(fContext);
    DRContextSetCTM(fContext, placement.MatrixAt(glyphs.positions[i]));
    // One shadow for all layers, and none of them shows through another.
    const bool isOnePicture = DRContextGetStyle(fContext) || DRContextGetAlpha(fContext) < 1;
    if (isOnePicture) DRContextBeginTransparencyLayer(fContext);
    for (const COLRLayerRecord& layer : layers) {
      const DRColor* const color = ColorOf(layer, palette, textColor);
      outline.clear();
      if (!color || !DRFontAddGlyphPath(font, layer.glyph, {scale, 0, 0, scale, 0, 0}, outline)) continue;
      DRContextSetFillColor(fContext, color);
      DRContextFillPath(fContext, &outline);
    }
    if (isOnePicture) DRContextEndTransparencyLayer(fContext);
    DRContextRestoreGState(fContext);
  });
}
