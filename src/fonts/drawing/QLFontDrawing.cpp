// The public functions that draw a font's glyphs.
#include <quillet/QLFontDrawing.h>

#include "fonts/drawing/GlyphDrawing.h"
#include "platform/tracery/DRPath.h"

void TFont::SetInContext(DRContext* context) const {
  const DRFont* const font = fBaseFont->GetInitializedGraphicsFont();
  if (!font) return;
  DRContextSetFont(context, font);
  DRContextSetFontSize(context, fSize);
}

namespace {

// The font, set in the context, when there is something to draw.
const TFont* FontInContext(QLFontRef font, const uint16_t* glyphs, const void* places, PLIndex count,
                           DRContextRef context) {
  const TFont* const own = FontWithFace(font);
  if (!own || !glyphs || !places || count <= 0 || !context) return nullptr;
  own->SetInContext(context);
  return own;
}

}  // namespace

void QLFontDrawGlyphs(QLFontRef font, const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                      DRContextRef context) {
  if (const TFont* const own = FontInContext(font, glyphs, positions, count, context))
    DrawGlyphsAtPositions(*own, glyphs, positions, count, context,
                          {.glyphTransform = own->GetEffectiveMatrix()});
}

void QLFontDrawGlyphsAtPositions(QLFontRef font, const uint16_t* glyphs, const DRPoint* positions,
                                 PLIndex count, DRContextRef context) {
  if (const TFont* const own = FontInContext(font, glyphs, positions, count, context))
    DrawGlyphsAtPositions(*own, glyphs, positions, count, context, {});
}

void QLFontDrawGlyphsWithAdvances(QLFontRef font, const uint16_t* glyphs, const DRSize* advances,
                                  PLIndex count, DRContextRef context) {
  if (const TFont* const own = FontInContext(font, glyphs, advances, count, context))
    DrawGlyphsWithAdvances(*own, glyphs, advances, count, context, nullptr);
}

void QLFontDrawGlyphsAtPoint(QLFontRef font, const uint16_t* glyphs, PLIndex count, DRPoint point,
                             DRContextRef context) {
  const TFont* const own = FontInContext(font, glyphs, glyphs, count, context);
  if (!own) return;
  auto advances = TInlineVector<DRSize, 30>(size_t(count));
  own->GetUnsummedAdvancesForGlyphs(glyphs, &advances[0].width, AdvanceStride::Sizes, count,
                                    kQLFontOrientationDefault);
  TInlineVector<DRPoint, 30> positions;
  DRPoint pen{};
  for (const DRSize& advance : advances) {
    positions.push_back(pen);
    pen = {pen.x + advance.width, pen.y + advance.height};
  }
  DRContextSetTextPosition(context, point.x, point.y);  // the origin of text space
  DrawGlyphsAtPositions(*own, glyphs, positions.data(), count, context,
                        {.glyphTransform = own->GetEffectiveMatrix()});
  const DRPoint end = DRPointApplyAffineTransform(pen, DRContextGetTextMatrix(context));
  DRContextSetTextPosition(context, end.x, end.y);
}

DRPathRef QLFontCreatePathForGlyph(QLFontRef font, uint16_t glyph, const DRAffineTransform* matrix) {
  const TFont* const own = FontWithFace(font);
  return own ? own->CreatePathForGlyph(glyph, matrix).detach() : nullptr;
}
