// Lines whose glyphs have positions of their own: slanted, vertical or stretched ones, and those that are
// drawn with other attributes than they have.
#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <cmath>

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

// Glyphs of a run that are drawn with the same attributes, between two places in the line.
struct Segment {
  const TRun* run;
  PLRange glyphs;
  TAttributes attributes;
  const PLDictionary* overrides;
  PLRange shared = {};  // a ligature, of which others have a part
  double left = -kUnlimited;
  double right = kUnlimited;
  PLRange Drawn() const { return shared.length > 0 ? PLRangeUnion(glyphs, shared) : glyphs; }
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
      segments.push_back({&run, glyphs, TAttributes(run.attributes, overrides), overrides});
      if (overrides) decorations.push_back({runIndex, glyphs, PLShare(overrides)});
    }
    last = overrides;
    first = end;
  }
}

// Both draw a ligature that has letters of either, up to the caret between these. Where only marks have other
// attributes, it stays as it is.
void ShareLigature(const TLine& line, PLIndex runIndex, Segment& left, Segment& right) {
  constexpr auto kType = PLStringCharacterClusterType::CursorMovement;
  const TRun& run = *left.run;
  const TCharStream* const text = line.Stream();
  if (!text) return;
  const bool isRightToLeft = run.IsRightToLeft();
  const Segment &earlier = isRightToLeft ? right : left, &later = isRightToLeft ? left : right;
  const PLIndex edge = right.glyphs.location - !isRightToLeft;
  const PLRange before = text->GetClusterRangeAtIndex(run.storageRange.StringIndexAt(edge), kType);
  const PLIndex letter = before.end();
  if (!run.stringRange.contains(letter)) return;
  const PLIndex glyph = run.GetGlyphIndexForCharIndex<true>(letter);
  if (!run.storageRange.IsDeleted(glyph) || !later.glyphs.contains(glyph) ||
      !earlier.glyphs.contains(run.GetGlyphIndexForCharIndex<true>(before.location)))
    return;
  const TLine::Cluster cluster = line.GetClusterRange(*text, runIndex, 0, letter, kType);
  const PLRange shared = PLRangeIntersection(cluster.glyphs, {0, run.GlyphCount()});
  const TRun::Positions* const positions = run.GetPositions();
  if (!positions || shared.length == 0 || !cluster.characters.contains(before.location)) return;
  const double start = positions->points[size_t(shared.location)].x;
  const auto& carets = line.GetCarets();
  auto caret = std::ranges::lower_bound(carets, start, {}, &TLine::CaretInfo::offset);
  for (; caret != carets.end() && caret->offset < start + cluster.width; ++caret) {
    if (!caret->isLeadingEdge || caret->character != letter) continue;
    left.shared = left.shared.length > 0 ? PLRangeUnion(left.shared, shared) : shared;
    right.shared = shared;
    left.right = right.left = caret->offset;
  }
}

// Both sides of a caret end where a pixel does, or a seam would show. Documents have no pixels.
void ClipToSegment(DRContext* context, const DRAffineTransform& fromLine, const Segment& segment) {
  const DRAffineTransform outside = DRContextGetCTM(context);
  DRContextConcatCTM(context, fromLine);
  const DRAffineTransform device = DRContextGetUserSpaceToDeviceSpaceTransform(context);
  const auto onPixel = [&](double x) {
    const bool hasPixels = DRContextGetType(context) == DRContextType::Bitmap;
    const bool isUpright = device.b == 0 && device.c == 0 && device.a != 0;
    return hasPixels && isUpright ? (std::floor(x * device.a + device.tx) - device.tx) / device.a : x;
  };
  const DRRect visible = context->visibleRect();
  const double left = std::max(onPixel(segment.left), visible.origin.x);
  const double right = std::min(onPixel(segment.right), visible.origin.x + visible.size.width);
  DRContextClipToRect(context,
                      {{left, visible.origin.y}, {std::max(0.0, right - left), visible.size.height}});
  DRContextSetCTM(context, outside);
}

}  // namespace

void TLine::DrawGlyphsWithAttributeOverrides(const TLineDrawContext& drawing,
                                             const QLAttributeOverrides& overrides,
                                             const TDecoratorObserver* observer) const {
  Segments segments;
  DecorationOverrides decorations;
  for (PLIndex i = 0; i < RunCount(); ++i) {
    const size_t first = segments.size();
    AddSegments(*this, i, overrides, segments, decorations);
    const bool hasLigatures = RunAt(i).GetNonDeletedGlyphCount() < RunAt(i).GlyphCount();
    if (observer || !hasLigatures) continue;
    for (size_t next = first + 1; next < segments.size(); ++next)
      ShareLigature(*this, i, segments[next - 1], segments[next]);
  }
  uint8_t decoration = 0;
  for (const Segment& segment : segments) decoration |= segment.attributes.decoration;

  if (observer) return DrawDecorations(*this, drawing, decoration, &decorations, observer);

  DRContext* const context = drawing.context;
  const DRAffineTransform& matrix = drawing.transform;
  {
    Backgrounds backgrounds(context);
    for (const Segment& segment : segments)
      backgrounds.Add(*segment.run, segment.Drawn(), segment.attributes, segment.left, segment.right);
  }
  for (const Segment& segment : segments) {
    const TRun& run = *segment.run;
    const TRun::Positions* const positions = run.GetPositions();
    if (!positions) continue;
    const auto draw = [&](PLRange glyphs) {
      if (glyphs.length <= 0) return;
      SetTextMatrix(context, run, matrix);
      run.DrawGlyphsAtPositions(
          context, glyphs, positions->points.data(),
          {.drawsBackground = false, .attributes = &segment.attributes, .overrides = segment.overrides});
    };
    if (segment.shared.length == 0) {
      draw(segment.glyphs);
      continue;
    }
    DRContextSaveGState(context);
    ClipToSegment(context, matrix, segment);
    if (DRContextGetType(context) == DRContextType::PDF) {
      draw(segment.glyphs);
      // The text of a document has the ligature once.
      DRContextSetShouldKeepText(context, false);
      const PLRange drawn = segment.Drawn();
      draw({drawn.location, segment.glyphs.location - drawn.location});
      draw({segment.glyphs.end(), drawn.end() - segment.glyphs.end()});
    } else {
      draw(segment.Drawn());
    }
    DRContextRestoreGState(context);
  }
  DRContextSetTextMatrix(context, matrix);
  DrawDecorations(*this, drawing, decoration, &decorations);
}

void QLLineDrawWithAttributeOverrides(QLLineRef line, DRContextRef context,
                                      const QLAttributeOverrides& overrides) {
  if (line && context)
    line->object.DrawGlyphsWithAttributeOverrides(TLineDrawContext(context), overrides, nullptr);
}
