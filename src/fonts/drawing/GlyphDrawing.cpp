/*
 * Turns glyphs with positions or advances into calls on the context. Glyphs at positions pass
 * through the stages, each drawing what it can, and plain outlines end in Show, which applies the
 * glyph transform. Glyphs with advances go straight to the context when the font has no pictures
 * and the text isn't flipped; otherwise their advances are summed into positions that take the
 * first path. Both ways rely on the context's text matrix, so it must be set before.
 */
#include "fonts/drawing/GlyphDrawing.h"

#include "faces/CharacterProps.h"
#include "fonts/drawing/GlyphStages.h"
#include "fonts/drawing/OverlappingGlyphs.h"
#include "fonts/images/TGlyphImages.h"
#include "platform/bedrock/KXTextEffects.h"

void DrawGlyphsAtPositions(const TFont& font, const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                           DRContext* context, const DrawGlyphsConfiguration& configuration) {
  const DRTextRecord* const text = configuration.run.text;
  GlyphStages(font, context, configuration).Draw({glyphs, positions, text ? text->indices : nullptr, count});
}

// Else all glyphs are outlines.
static bool HasPictures(const TFont& font) {
  // A 'COLR' table counts only with palette colours, since DrawStages draws its glyphs as outlines
  // without them.
  return font.ensureSVGTableObject() || font.GetGlyphImages() ||
         (font.GetBaseFont()->HasTable(Tag("COLR")) && font.GetPaletteColors()->count() > 0);
}

// A document has its text in one piece, whatever its glyphs are drawn as: so words can be found.
void GlyphStages::Draw(const GlyphSpan& all) const {
  if (DRContextGetType(fContext) != DRContextType::PDF || !HasPictures(fFont)) return DrawStages(all);
  const DRFloat alpha = DRContextGetAlpha(fContext);
  // At alpha 0 this pass gives the document its characters but nothing to see. It takes all glyphs
  // in one call, because the SVG stage passes on its leftovers without characters.
  DRContextSetAlpha(fContext, 0);
  Show(all);
  DRContextSetAlpha(fContext, alpha);
  // The stages show glyphs again, and text kept from both passes would be in the document twice.
  DRContextSetShouldKeepText(fContext, false);
  DrawStages(all);
  DRContextSetShouldKeepText(fContext, true);
}

void GlyphStages::DrawStages(const GlyphSpan& all) const {
  GlyphSpan glyphs = all;
  OtherGlyphs others;
  if (const VecglyphTable* const documents = fFont.ensureSVGTableObject()) {
    DrawSVGGlyphs(all, *documents, others);
    glyphs = others.Span();
  }
  if (glyphs.count == 0) return;
  if (const TGlyphImages* const images = fFont.GetGlyphImages()) {
    DrawBitmapGlyphs(glyphs, *images);
    // Strikes without outlines end here: DrawBitmapGlyphs has itself shown the glyphs that lack an
    // image.
    if (!images->DrawsOutlines()) return;
    MoveTextPositionToBitmapGlyphs();
  }
  if (const auto* const effects = PLCast<KXTextEffects>(fConfiguration.textEffects))
    return effects->drawGlyphs(glyphs.glyphs, glyphs.positions, glyphs.count, fContext);
  const auto colr = fFont.GetBaseFont()->CopyTable(Tag("COLR"));
  const PLArray* const palette = colr ? fFont.GetPaletteColors() : nullptr;
  if (palette && palette->count() > 0) {
    DrawColorLayers(glyphs, colr, *palette);
  } else {
    DrawOutlines(glyphs);
  }
}

void GlyphStages::DrawOutlines(const GlyphSpan& all) const {
  ShowOverlappingGlyphs(*fFont.GetBaseFont(), all.glyphs, all.count, Direction(), fContext,
                        [&](PLRange range) { Show(all.part(range)); });
}

void GlyphStages::Show(const GlyphSpan& glyphs) const {
  const DRAffineTransform& shape = fConfiguration.glyphTransform;
  const DRAffineTransform matrix = DRContextGetTextMatrix(fContext);
  const DRPoint* positions = glyphs.positions;
  TInlineVector<DRPoint, 30> places;
  if (shape != DRAffineTransformIdentity) {
    const DRAffineTransform toShape = DRAffineTransformInvert(shape);
    // The shape is put before the text matrix and would move positions as well, so they first go
    // through its inverse: under a shape that doubles, x = 10 is passed as 5 and lands at 10.
    for (PLIndex i = 0; i < glyphs.count; ++i)
      places.push_back(DRPointApplyAffineTransform(positions[i], toShape));
    positions = places.data();
    DRContextSetTextMatrix(fContext, DRAffineTransformConcat(shape, matrix));
  }
  if (glyphs.characters) {
    // A copy, as only the indices differ. Draw sets characters only when run.text is there, so the
    // pointer is not null.
    DRTextRecord text = *fConfiguration.run.text;
    text.indices = glyphs.characters;
    DRContextShowGlyphsAtPositionsWithString(fContext, glyphs.glyphs, positions, glyphs.count, text);
  } else {
    DRContextShowGlyphsAtPositions(fContext, glyphs.glyphs, positions, glyphs.count);
  }
  DRContextSetTextMatrix(fContext, matrix);
}

// --- By advances

// Whether there are no stages but those of bitmaps and outlines, and nobody asks for the characters.
static bool HasOnlySimpleStages(const TFont& font, DRContext* context) {
  return DRContextGetType(context) != DRContextType::PDF && !font.ensureSVGTableObject() &&
         !font.GetBaseFont()->HasTable(Tag("COLR"));
}

void DrawGlyphsWithAdvances(const TFont& font, const uint16_t* glyphs, const DRSize* advances, PLIndex count,
                            DRContext* context, const DrawnRun* run) {
  // In a run, heights are upwards in the text, whatever way up the page is.
  const bool isFlipped = run && DRContextHasFlippedText(context);
  const int direction = run && run->isRightToLeft ? -1 : 1;
  if (!isFlipped && !HasPictures(font)) {
    const DRTextRecord* const text = run ? run->text : nullptr;
    return ShowOverlappingGlyphs(*font.GetBaseFont(), glyphs, count, direction, context, [&](PLRange range) {
      const PLIndex first = range.location;
      std::optional<DRTextRecord> part;
      // The glyph pointer moves on by first, so the indices must too, or a later range would name
      // the characters of an earlier one.
      if (text) part.emplace(*text).indices += first;
      DRContextShowGlyphsWithAdvances(context, glyphs + first, advances + first, range.length,
                                      part ? &*part : nullptr);
    });
  }
  const bool isSimple = !isFlipped && HasOnlySimpleStages(font, context);
  const DRAffineTransform toTextSpace = DRAffineTransformInvert(DRContextGetTextMatrix(context));
  TInlineVector<DRPoint, 30> positions;
  positions.reserve(size_t(count));
  DRPoint pen = DRContextGetTextPosition(context);
  for (PLIndex i = 0; i < count; ++i) {
    positions.push_back(DRPointApplyAffineTransform(pen, toTextSpace));
    // With flipped text, a pen at (0, 0) goes to (10, -3) after an advance of width 10 and height
    // 3.
    pen = {pen.x + advances[i].width, pen.y + (isFlipped ? -advances[i].height : advances[i].height)};
  }
  DrawGlyphsAtPositions(
      font, glyphs, positions.data(), count, context,
      {.run = run ? *run : DrawnRun(), .textEffects = nullptr, .keepsImageSize = isSimple && direction > 0});
  // Set from the pen, as the bitmap stage may have shifted the text position.
  DRContextSetTextPosition(context, pen.x, pen.y);
}
