// Where the ruby of a run stands, for drawing and for bounds. Ruby goes with the first glyph of its run: a
// run that is drawn in parts shows it once.
#include "frames/runs/TRubyRun.h"
#include "frames/runs/TTateChuYokoRun.h"
#include "layout/drawing/TLineDrawContext.h"
#include "platform/tracery/DRContextText.h"
#include "text/StringAttributes.h"

static constexpr DRAffineTransform kQuarterTurnRight{0, -1, 1, 0, 0, 0};

std::optional<TRubyRun::PlacedLine> TRubyRun::Place(QLRubyPosition position) const {
  using enum QLRubyPosition;
  const bool isTone = position == ToneMark;
  if (!isTone && size_t(position) >= fLines.size()) return {};
  const TRubyAnnotationLine& ruby = LineAt(isTone ? InterCharacter : position);
  const QLLine* const text = isTone ? ruby.toneLine : ruby.line;
  const auto ends = text && fShowsRuby ? GetEndsInLine() : std::nullopt;
  if (!ends) return {};

  // Where justification has moved the glyphs, ruby keeps to their middle, or follows the last one.
  const double movedEnd = ends->last - fSizedEnds.last, movedStart = ends->first - fSizedEnds.first;
  const double ofEnd = movedEnd - ends->origin, ofMiddle = (movedStart + movedEnd) / 2 - ends->origin;
  const double along = isTone ? ruby.toneOffset : ruby.offset;
  // Fonts for columns have tone marks without a width, and draw them half an em aside.
  const double aside = !isTone ? 0 : ruby.Height() * (text->object.Width() > 0 ? 1 : 0.5);
  // Layout has lowered a base that lies down in a column.
  const double shift = attributes.BaselineOffset() - attributes.OwnBaselineOffset();
  const LetterHeights ofBase = BaseHeights();
  const double top = ofBase.ascent + shift, bottom = shift - ofBase.descent;
  if (position == Inline) return {{text, {along + ofEnd, 0}, false}};
  if (position == After) return {{text, {along + ofMiddle, bottom - ruby.ascent}, false}};
  if (position == Before || attributes.verticalForms)
    return {{text, {along + ofMiddle, top + ruby.descent + aside}, false}};
  return {{text, {fBaseEnd + ofEnd + ruby.ascent + aside, top - along}, true}};
}

template <class Visit>
void TRubyRun::ForEachPlacedLine(const Visit& visit) const {
  using enum QLRubyPosition;
  for (const auto position : {Before, After, InterCharacter, ToneMark, Inline})
    if (const auto placed = Place(position)) visit(*placed);
}

double TRubyRun::RotationOffset() const {
  return attributes.Has(TAttributes::kHorizontalInVertical) ? GetTateChuYokoOffset(*this) : 0;
}

// --- Drawing

// The matrix is the text matrix of the line; the other one leads from the origin of the run to user space.
template <class DrawLine>
void TRubyRun::DrawRuby(DRContext* context, const DRAffineTransform& matrix, const DRAffineTransform& toUser,
                        const DrawLine& draw) const {
  const DRAffineTransform before = DRContextGetTextMatrix(context);
  const DRAffineTransform turn =
      matrix.d < 0 ? DRAffineTransformInvert(kQuarterTurnRight) : kQuarterTurnRight;
  ForEachPlacedLine([&](const PlacedLine& placed) {
    DRPoint origin = DRPointApplyAffineTransform(placed.origin, toUser);
    DRContextSaveGState(context);
    if (placed.isTurned) {
      DRContextConcatCTM(context, turn);
      origin = DRPointApplyAffineTransform(origin, DRAffineTransformInvert(turn));
    }
    DRContextSetTextMatrix(context, matrix);
    DRContextSetTextPosition(context, origin.x, origin.y);
    draw(placed.line->object);
    DRContextRestoreGState(context);
  });
  DRContextSetTextMatrix(context, before);
}

void TRubyRun::DrawGlyphs(DRContext* context, PLRange range) const {
  if (RotationOffset() != 0) return DrawGlyphsByPositions(context, range);
  const DRAffineTransform matrix = DRContextGetTextMatrix(context);
  const DRAffineTransform toUser{1,         0,        0, DRContextHasFlippedText(context) ? -1.0 : 1.0,
                                 matrix.tx, matrix.ty};
  fAnnotation.drawBaseText ? TRun::DrawGlyphs(context, range) : PassGlyphs(context, range);
  if (range.location == 0)
    DrawRuby(context, matrix, toUser, [&](const TLine& ruby) { ruby.DrawGlyphs(context); });
}

// What is behind or across the base is no matter of its ruby.
static TPLRef<const PLDictionary> OverridesOfRuby(const PLDictionary* ofBase) {
  if (!ofBase) return nullptr;
  const auto overrides = PLMake<PLMutableDictionary>(ofBase);
  for (const PLString* key : {kQLBackgroundColorAttributeName, kKXBackgroundColorAttributeName,
                              kQLUnderlineStyleAttributeName, kQLStrikethroughStyleAttributeName})
    overrides->remove(key);
  return overrides;
}

void TRubyRun::DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                     const DrawGlyphsAtPositionsConfiguration& configuration) const {
  if (fAnnotation.drawBaseText) DrawTurnedGlyphs(context, range, positions, configuration, RotationOffset());
  if (range.location != 0) return;
  const DRAffineTransform matrix = GetTextMatrixOfLine(context);
  // A run does not know how the others of its base are drawn.
  const bool isWholeBase = fRunsBefore == 0 && range.length == GlyphCount();
  const auto overrides = OverridesOfRuby(isWholeBase ? configuration.overrides : nullptr);
  DrawRuby(context, matrix, DRAffineTransformTranslate(matrix, Origin().x, Origin().y),
           [&](const TLine& ruby) {
             ruby.DrawGlyphsWithAttributeOverrides(
                 TLineDrawContext(context), [&](PLIndex, PLRange*) { return overrides.get(); }, nullptr);
           });
}

// --- For clients

DRRect TRubyRun::GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const {
  const DRPoint origin{x - InitialAdvance().width, y - InitialAdvance().height};
  DRRect bounds = GetTurnedImageBounds(context, range, x, y, RotationOffset());
  if (DRRectIsNull(bounds) || range.location != 0) return bounds;
  ForEachPlacedLine([&](const PlacedLine& placed) {
    const TLine& ruby = placed.line->object;
    DRRect ink = ruby.GetImageBounds(nullptr, {0, ruby.GlyphCount()});
    if (DRRectIsEmpty(ink)) return;
    if (placed.isTurned) ink = DRRectApplyAffineTransform(ink, kQuarterTurnRight);
    ink = DRRectOffset(ink, origin.x + placed.origin.x, origin.y + placed.origin.y);
    bounds = DRRectIsEmpty(bounds) ? ink : DRRectUnion(bounds, ink);
  });
  return bounds;
}

// The initial advance of the first run takes the copy to its place. Its width stays that of its text.
const QLLine* TRubyRun::CopyRubyAnnotationLineForPosition(QLRubyPosition position) const {
  const auto placed = Place(position);
  const auto copy = placed ? TPLBase_NEW<QLLine>(placed->line->object.SharedStream()) : nullptr;
  if (!copy) return nullptr;
  copy->object = placed->line->object;
  DRPoint origin{Origin().x + placed->origin.x, Origin().y + placed->origin.y};
  if (placed->isTurned)
    origin = DRPointApplyAffineTransform(origin, DRAffineTransformInvert(kQuarterTurnRight));
  if (copy->object.RunCount() > 0) copy->object.RunAt(0).AdvanceInitialAdvance({origin.x, origin.y});
  return TPLRef(copy).detach();
}
