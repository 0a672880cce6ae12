// Draws the glyphs of a run, stretched ones and kashidas among them.
#include <quillet/QLRun.h>

#include "fonts/drawing/GlyphDrawing.h"
#include "layout/drawing/RunText.h"
#include "layout/geometry/VisibleGlyphs.h"
#include "text/TLine.h"

namespace {

// A run as the font sees it, with its characters for a context that keeps them.
class RunToDraw {
 public:
  RunToDraw(const TRun& run, DRContext* context)
      : fRun(run), fText(DRContextGetType(context) == DRContextType::PDF ? &run : nullptr) {}
  RunToDraw(const RunToDraw&) = delete;
  RunToDraw& operator=(const RunToDraw&) = delete;

  const uint16_t* GlyphsFrom(PLIndex first) const {
    return fRun.storageRange.Storage()->_glyphs + fRun.storageRange.Start() + first;
  }
  // Until the next call.
  DrawnRun From(PLIndex first, DRSize stretch = {1, 1}) {
    const DRAffineTransform matrix = DRAffineTransformScale(
        fRun.attributes.textMatrix.value_or(DRAffineTransformIdentity), stretch.width, stretch.height);
    return {fRun.IsRightToLeft(), fText.From(first), matrix};
  }
  bool KeepsText() const { return !fText.IsEmpty(); }
  void ForgetText() { fText.Forget(); }

 private:
  const TRun& fRun;
  RunText fText;
};

// From each glyph to the next, where glyphs may stand apart from the pen.
void GetDrawnAdvances(const TStorageRange& glyphs, PLRange range, DRSize* advances) {
  for (PLIndex i = 0; i < range.length; ++i) advances[i] = glyphs.AdvanceAt(range.location + i);
  if (!glyphs.Has(TStorageRange::kHasOrigins)) return;
  for (PLIndex i = 0; i < range.length; ++i) {
    const DRPoint origin = glyphs.OriginAt(range.location + i);
    if (i > 0) advances[i - 1] = {advances[i - 1].width + origin.x, advances[i - 1].height + origin.y};
    advances[i] = {advances[i].width - origin.x, advances[i].height - origin.y};
  }
}

}  // namespace

void TRun::DrawGlyphs(DRContext* context, PLRange range) const {
  const double up = DRContextHasFlippedText(context) ? -1 : 1;
  const double baseline = up * attributes.BaselineOffset();
  DRPoint pen = DRContextGetTextPosition(context);
  if (range.location == 0) {
    const DRPoint origin = GlyphCount() > 0 ? storageRange.OriginAt(0) : DRPoint();
    pen = {pen.x + InitialAdvance().width + origin.x, pen.y + up * (InitialAdvance().height + origin.y)};
  }
  DRContextSetTextPosition(context, pen.x, pen.y + baseline);
  if (range.length <= 0) return DRContextSetTextPosition(context, pen.x, pen.y);

  auto advances = TInlineVector<DRSize, 64>(size_t(range.length));
  GetDrawnAdvances(storageRange, range, advances.data());
  RunToDraw run(*this, context);
  const DrawnRun drawn = run.From(range.location);
  const bool isSaved = attributes.SetContextAttributes(context);
  DrawGlyphsWithAdvances(Font(), run.GlyphsFrom(range.location), advances.data(), range.length, context,
                         &drawn);
  if (isSaved) DRContextRestoreGState(context);
  pen = DRContextGetTextPosition(context);
  DRContextSetTextPosition(context, pen.x, pen.y - baseline);
}

void TRun::DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                 const DrawGlyphsAtPositionsConfiguration& configuration) const {
  DrawGlyphsAtPositionsInternal(context, range, positions, configuration);
}

namespace {

// Of a whole run.
struct StretchedGlyphs {
  const uint16_t* ids;
  const DRPoint* positions;
  const DRSize* factors;
};

// Kashidas are no part of a document's text. Each leaves a deleted glyph where it ends, so that the words
// stay in one piece.
class WithoutKashidas {
 public:
  WithoutKashidas(const TStorageRange& run, const StretchedGlyphs& glyphs)
      : fIDs(glyphs.ids, glyphs.ids + run.Length()),
        fPositions(glyphs.positions, glyphs.positions + run.Length()),
        fFactors(glyphs.factors, glyphs.factors + run.Length()) {
    for (size_t i = 0; i < fIDs.size(); ++i) {
      if (!(run.PropsAt(PLIndex(i)) & kGlyphInsertedAsKashida)) continue;
      fIDs[i] = kNoGlyph;
      fPositions[i].x += run.AdvanceWidthAt(PLIndex(i));
      fFactors[i] = {1, 1};
    }
  }
  StretchedGlyphs Glyphs() const { return {fIDs.data(), fPositions.data(), fFactors.data()}; }

 private:
  std::vector<uint16_t> fIDs;
  std::vector<DRPoint> fPositions;
  std::vector<DRSize> fFactors;
};

// Calls draw(glyphs, factor) for neighbours that are stretched alike.
template <class Draw>
void ForEachStretch(const DRSize* factors, PLRange range, const Draw& draw) {
  for (PLIndex first = range.location; first < range.end();) {
    PLIndex end = first + 1;
    while (end < range.end() && factors[end] == factors[first]) ++end;
    draw(PLRange{first, end - first}, factors[first]);
    first = end;
  }
}

// Fills what is drawn during its life as if it were one shape: where parts overlap, a translucent colour does
// not show twice.
class OneShape {
 public:
  explicit OneShape(DRContext* context) : fContext(context) {
    const DRColor color = *DRContextGetFillColorAsColor(context);
    const DRFloat alpha = DRContextGetAlpha(context) * color.alpha;
    fIsLayer = alpha < 1 && DRContextGetTextDrawingMode(context) == DRTextDrawingMode::Fill;
    if (!fIsLayer) return;
    DRContextSaveGState(context);
    DRContextSetAlpha(context, alpha);
    DRContextBeginTransparencyLayer(context);
    DRContextSetFillColor(context, PLMake<DRColor>(color.red, color.green, color.blue, 1));
  }
  ~OneShape() {
    if (!fIsLayer) return;
    DRContextEndTransparencyLayer(fContext);
    DRContextRestoreGState(fContext);
  }
  OneShape(const OneShape&) = delete;
  OneShape& operator=(const OneShape&) = delete;

 private:
  DRContext* const fContext;
  bool fIsLayer;
};

}  // namespace

void TRun::DrawGlyphsAtPositionsInternal(DRContext* context, PLRange range, const DRPoint* positions,
                                         const DrawGlyphsAtPositionsConfiguration& configuration) const {
  const TAttributes& chosen = configuration.attributes ? *configuration.attributes : attributes;
  if (configuration.drawsBackground) DrawBackground(context, range, configuration.attributes);

  RunToDraw run(*this, context);
  const auto draw = [&](const uint16_t* ids, PLRange glyphs, const DRPoint* places, DRSize stretch) {
    ::DrawGlyphsAtPositions(Font(), ids + glyphs.location, places, glyphs.length, context,
                            {.run = run.From(glyphs.location, stretch),
                             .textEffects = chosen.rareData ? chosen.rareData->textEffects : nullptr});
  };
  const bool isSaved = chosen.SetContextAttributes(context);
  if (!rareData || rareData->stretchFactors.empty()) {
    draw(run.GlyphsFrom(0), range, positions + range.location, {1, 1});
  } else {
    const OneShape shape(context);
    const DRAffineTransform matrix = DRContextGetTextMatrix(context);
    const auto drawStretched = [&](const StretchedGlyphs& all, PLRange part) {
      ForEachStretch(all.factors, part, [&](PLRange glyphs, DRSize factor) {
        // The text matrix stretches positions too, so that is undone beforehand.
        TInlineVector<DRPoint, 30> places;
        for (PLIndex i = glyphs.location; i < glyphs.end(); ++i)
          places.push_back({all.positions[i].x / factor.width, all.positions[i].y / factor.height});
        DRContextSetTextMatrix(context, DRAffineTransformScale(matrix, factor.width, factor.height));
        draw(all.ids, glyphs, places.data(), factor);
      });
    };
    const StretchedGlyphs glyphs{run.GlyphsFrom(0), positions, rareData->stretchFactors.data()};
    if (run.KeepsText()) {
      drawStretched(WithoutKashidas(storageRange, glyphs).Glyphs(), range);
      run.ForgetText();
      for (PLIndex i = range.location; i < range.end(); ++i)
        if (storageRange.PropsAt(i) & kGlyphInsertedAsKashida) drawStretched(glyphs, {i, 1});
    } else {
      drawStretched(glyphs, range);
    }
    DRContextSetTextMatrix(context, matrix);
  }
  if (isSaved) DRContextRestoreGState(context);
}

void TRun::DrawRotatedGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                        const DrawGlyphsAtPositionsConfiguration& configuration,
                                        double offset) const {
  if (offset == 0) return DrawGlyphsAtPositionsInternal(context, range, positions, configuration);
  constexpr DRAffineTransform kQuarterTurn{0, 1, -1, 0, 0, 0};
  if (configuration.drawsBackground) DrawBackground(context, range, configuration.attributes);

  const DRPoint position = DRContextGetTextPosition(context);
  DRContextSaveGState(context);
  DRContextConcatCTM(context, kQuarterTurn);
  const double baseline = attributes.OwnBaselineOffset();  // raised text is so across the line
  DRContextSetTextPosition(context, position.y + offset + baseline, -position.x + offset - baseline);
  DrawGlyphsAtPositionsInternal(context, range, positions,
                                {.drawsBackground = false, .attributes = configuration.attributes});
  DRContextSetTextPosition(context, position.x, position.y);
  DRContextRestoreGState(context);
}

// --- Public functions

void QLRunDraw(QLRunRef run, DRContextRef context, PLRange range) {
  QLRunDrawWithAttributeOverrides(run, context, range, nullptr);
}

void QLRunDrawWithAttributeOverrides(QLRunRef object, DRContextRef context, PLRange range,
                                     PLDictionaryRef overrides) {
  if (!object || !context) return;
  const TRun& run = object->run();
  const auto glyphs = VisibleGlyphs(run).ToRun(range);
  const TRun::Positions* const positions = glyphs ? run.GetPositions() : nullptr;
  if (!positions) return;
  const auto draw = [&](const TAttributes& attributes) {
    run.DrawGlyphsAtPositions(context, *glyphs, positions->points.data(), {true, &attributes, overrides});
  };
  overrides ? draw(TAttributes(run.attributes, overrides)) : draw(run.attributes);
}
