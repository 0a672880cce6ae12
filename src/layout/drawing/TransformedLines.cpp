// Lines whose glyphs have positions of their own: slanted, vertical or stretched ones, and those that are
// drawn with other attributes than they have.
#include <quillet/QLStringAttributes.h>

#include "layout/drawing/Backgrounds.h"
#include "layout/drawing/LineDecorations.h"
#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

// Sets the text matrix for a run. The matrix of the run shapes the glyphs, that of the context places all.
void SetTextMatrix(DRContext* context, const TRun& run, const DRAffineTransform& matrix) {
  DRAffineTransform ofRun = matrix;
  if (run.attributes.textMatrix) {
    ofRun = DRAffineTransformConcat(*run.attributes.textMatrix, matrix);
    ofRun.tx = matrix.tx;
    ofRun.ty = matrix.ty;
  }
  DRContextSetTextMatrix(context, ofRun);
}

}  // namespace

void TLine::DrawTransformedGlyphs(DRContext* context) const {
  const DRAffineTransform matrix = DRContextGetTextMatrix(context);
  uint8_t decoration = 0;
  for (const QLRun* object : fRuns) {
    const TRun& run = object->run();
    const TRun::Positions* const positions = run.GetPositions();
    if (!positions) continue;
    const PLRange all{0, run.GlyphCount()};
    SetTextMatrix(context, run, matrix);
    run.DrawGlyphsAtPositions(context, all, positions->points.data(), {.drawsBackground = false});
    DRContextSetTextMatrix(context, matrix);
    decoration |= run.attributes.decoration;
  }
  DrawDecorations(*this, TLineDrawContext(context), decoration);
}

namespace {

// Glyphs of a run that are drawn with the same attributes.
struct Segment {
  const TRun* run;
  PLRange glyphs;
  TAttributes attributes;
};
using Segments = TInlineVector<Segment, 30>;

void AddSegments(const TLine& line, PLIndex runIndex, const QLAttributeOverrides& overridesAt,
                 Segments& segments, DecorationOverrides& decorations) {
  const TRun& run = line.RunAt(runIndex);
  const PLDictionary* last = nullptr;
  for (PLIndex first = 0; first < run.GlyphCount();) {
    PLRange characters;
    const PLDictionary* const overrides =
        overridesAt ? overridesAt(run.storageRange.StringIndexAt(first), &characters) : nullptr;
    characters = PLRangeIntersection(characters, {0, std::numeric_limits<PLIndex>::max()});
    PLIndex end = first + 1;
    while (end < run.GlyphCount() &&
           (!overridesAt || characters.contains(run.storageRange.StringIndexAt(end))))
      ++end;
    const PLRange glyphs{first, end - first};
    if (first > 0 && overrides == last) {
      segments.back().glyphs.length += glyphs.length;
      if (overrides) decorations.back().glyphs.length += glyphs.length;
    } else {
      segments.push_back({&run, glyphs, TAttributes(run.attributes, overrides)});
      if (overrides) decorations.push_back({runIndex, glyphs, PLShare(overrides)});
    }
    last = overrides;
    first = end;
  }
}

}  // namespace

void TLine::DrawGlyphsWithAttributeOverrides(const TLineDrawContext& drawing,
                                             const QLAttributeOverrides& overrides,
                                             const TDecoratorObserver* observer) const {
  Segments segments;
  DecorationOverrides decorations;
  for (PLIndex i = 0; i < RunCount(); ++i) AddSegments(*this, i, overrides, segments, decorations);
  uint8_t decoration = 0;
  for (const Segment& segment : segments) decoration |= segment.attributes.decoration;

  if (observer) return DrawDecorations(*this, drawing, decoration, &decorations, observer);

  DRContext* const context = drawing.context;
  const DRAffineTransform& matrix = drawing.transform;
  {
    Backgrounds backgrounds(context);
    for (const auto& [run, glyphs, attributes] : segments) backgrounds.Add(*run, glyphs, attributes);
  }
  for (const auto& [run, glyphs, attributes] : segments) {
    const TRun::Positions* const positions = run->GetPositions();
    if (!positions) continue;
    SetTextMatrix(context, *run, matrix);
    run->DrawGlyphsAtPositions(context, glyphs, positions->points.data(),
                               {.drawsBackground = false, .attributes = &attributes});
  }
  DRContextSetTextMatrix(context, matrix);
  DrawDecorations(*this, drawing, decoration, &decorations);
}

void QLLineDrawWithAttributeOverrides(QLLineRef line, DRContextRef context,
                                      const QLAttributeOverrides& overrides) {
  if (line && context)
    line->object.DrawGlyphsWithAttributeOverrides(TLineDrawContext(context), overrides, nullptr);
}
