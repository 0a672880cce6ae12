// Skip-ink: where glyph outlines intersect an underline.
#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "core/locale/Scripts.h"
#include "faces/FontTypes.h"
#include "layout/decoration/PathObserver.h"
#include "layout/decoration/TDecorationRun.h"
#include "text/TLine.h"

namespace {

// Their letters stand on the underline all along, and it would be in pieces everywhere.
bool IsUnderlinedThrough(uint32_t script) {
  return script == Tag("hang") || script == Tag("hani") || script == Tag("kana");
}

uint32_t ScriptOfGlyph(const TRun& run, PLIndex glyph) {
  const uint32_t script = ScriptTagForScriptCode(run.scriptCode);
  if (script || !run.line || !run.line->Stream()) return script;
  PLIndex character = run.storageRange.StringIndexAt(glyph);
  const char32_t value = TCharStreamIterator(*run.line->Stream()).GetFullChar(character);
  return ScriptTagForScriptCode(ScriptCodeForLongCharacter(value));
}

void VisitSpans(const DRPath& outline, const DRAffineTransform& toText, double low, double high,
                const TDecorationRun::SpanVisitor& visit) {
  const DRAffineTransform toGlyph = DRAffineTransformInvert(toText);
  const double edges[] = {toGlyph.d * low + toGlyph.ty, toGlyph.d * high + toGlyph.ty};
  PathObserver observer(std::min(edges[0], edges[1]), std::max(edges[0], edges[1]));
  for (const DRPathElement& element : outline.elements()) observer.Observe(element);
  // A slanted matrix moves what is in the band sideways: by one distance at one edge, by another at the
  // other.
  const double atEdges[] = {toText.tx + toText.c * edges[0], toText.tx + toText.c * edges[1]};
  const double left = std::min(atEdges[0], atEdges[1]), right = std::max(atEdges[0], atEdges[1]);
  observer.ForEachSpan(
      [&](double start, double end) { visit(toText.a * start + left, toText.a * end + right); });
}

bool IsPicture(const TRun& run) { return run.attributes.Has(TAttributes::kHasImageProvider); }

}  // namespace

bool TDecorationRun::HasPictures() const {
  return std::ranges::any_of(glyphRuns, [](const TRun* run) { return IsPicture(*run); });
}

void TDecorationRun::CalculateGlyphIntersections(const DRAffineTransform& shape, const TRun& run, double low,
                                                 double high, const SpanVisitor& visit) const {
  const TRun::Positions* const positions = run.GetPositions();
  // Upright glyphs in vertical text stand beside the line.
  if (run.GlyphCount() == 0 || !positions || run.attributes.verticalForms) return;
  const DRRect band{{x, low}, {width, high - low}};
  if (IsPicture(run)) {
    double penX = positions->offset.width + run.InitialAdvance().width, penY = positions->offset.height;
    const DRRect picture = run.GetImageBounds(nullptr, {0, run.GlyphCount()}, penX, penY);
    // Others stand among the letters as emoji do, and have the line at their foot.
    const bool hangsDown = picture.origin.y + band.size.height < -run.GetDescent();
    if (hangsDown && DRRectIntersectsRect(picture, band))
      visit(picture.origin.x, picture.origin.x + picture.size.width);
    return;
  }
  const TFont& font = run.Font();
  const uint16_t* const glyphs = run.storageRange.Storage()->_glyphs + run.storageRange.Start();
  TInlineVector<DRRect, 30> boxes(size_t(run.GlyphCount()));
  font.GetBoundingBoxesForGlyphs(glyphs, boxes.data(), run.GlyphCount(), kQLFontOrientationDefault);

  const DRAffineTransform slant = run.attributes.textMatrix.value_or(DRAffineTransformIdentity);
  for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
    const DRRect& box = boxes[size_t(i)];
    if (run.storageRange.IsDeleted(i) || DRRectIsEmpty(box)) continue;
    // The outlines of slanted fonts are slanted already, but the positions of their glyphs are set back for
    // it.
    const DRPoint place = DRTransformed(positions->points[size_t(i)], slant);
    const DRAffineTransform toText{shape.a, shape.b, shape.c, shape.d, place.x, place.y};
    if (!DRRectIntersectsRect(DRRectApplyAffineTransform(box, toText), band)) continue;
    if (IsUnderlinedThrough(ScriptOfGlyph(run, i))) continue;
    if (const auto outline = font.CreatePathForGlyph(glyphs[i], nullptr))
      VisitSpans(*outline, toText, low, high, visit);
  }
}
