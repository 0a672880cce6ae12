// The public functions for a line's runs, metrics, carets and hit testing.
#include <quillet/QLLine.h>

#include "layout/typesetting/TTypesetter.h"
#include "platform/tracery/DRPath.h"
#include "text/ImageBounds.h"

PLTypeID QLLineGetTypeID() { return TPLTraits<TLine>::kType.identifier(); }

PLRange QLLineGetStringRange(QLLineRef line) { return line ? line->object.StringRange() : PLRange(); }

PLIndex QLLineGetGlyphCount(QLLineRef line) { return line ? line->object.GetNonDeletedGlyphCount() : 0; }

PLArrayRef QLLineGetGlyphRuns(QLLineRef line) { return line ? line->object.GetRunPLArray() : nullptr; }

PLIndex QLLineGetRunCount(QLLineRef line) { return line ? line->object.RunCount() : 0; }

QLRunRef QLLineGetRunAtIndex(QLLineRef line, PLIndex index) {
  return line && index >= 0 && index < line->object.RunCount() ? line->object.RunObjectAt(index) : nullptr;
}

bool QLLineIsRightToLeft(QLLineRef line) {
  return line && line->object.Has(TLine::kLineRightToLeftParagraph);
}

bool QLLineHasBidiLevels(QLLineRef line) { return line && line->object.Has(TLine::kLineBidi); }

PLIndex QLLineGetStringIndexOfTabOverflow(QLLineRef line, PLIndex start, double offset) {
  return line && start >= 0 ? TTypesetter::GetTabOverflowIndex(line->object, start, offset) : 0;
}

void QLLineSyncWithRuns(QLLineRef line) {
  if (line) const_cast<QLLine*>(line)->object.SyncWithRuns();
}

// --- Metrics

double QLLineGetTypographicBounds(QLLineRef line, double* ascent, double* descent, double* leading) {
  if (ascent) *ascent = line ? line->object.Ascent() : 0;
  if (descent) *descent = line ? line->object.Descent() : 0;
  if (leading) *leading = line ? line->object.Leading() : 0;
  return line ? line->object.Width() : 0;
}

double QLLineGetDefaultBounds(QLLineRef line, double* ascent, double* descent, double* leading) {
  double heights[3] = {};
  const auto* const attributes =
      line ? line->object.GetAttributesAtCharIndex(line->object.StringRange().location) : nullptr;
  if (attributes) attributes->OriginalFont()->object.GetDefaultMetrics(heights[0], heights[1], heights[2]);
  if (ascent) *ascent = heights[0];
  if (descent) *descent = heights[1];
  if (leading) *leading = heights[2];
  return line ? line->object.Width() : 0;
}

DRRect QLLineGetBoundsWithOptions(QLLineRef line, uint64_t options) {
  return line ? line->object.GetBounds(options) : DRRectNull;
}

DRRect QLLineGetImageBounds(QLLineRef line, DRContextRef context) {
  if (!line) return DRRectNull;
  const DRRect bounds = line->object.GetImageBounds(context, {0, line->object.GlyphCount()});
  return InkInContext(bounds, line->object, context);
}

double QLLineGetTrailingWhitespaceWidth(QLLineRef line) {
  return line ? line->object.GetTrailingWhitespace().width : 0;
}

double QLLineGetPenOffsetForFlush(QLLineRef line, double factor, double width) {
  return line ? line->object.GetPenOffsetForFlush(factor, width) : 0;
}

double QLGetDefaultLanguageAwareLineHeightRatio() { return 0.33; }

// --- Carets and hit testing

double QLLineGetOffsetForStringIndex(QLLineRef line, PLIndex index, double* secondary) {
  const TLine::Offsets offsets = line ? line->object.CharIndexToOffsets(index) : TLine::Offsets{};
  if (secondary) *secondary = offsets.secondary;
  return offsets.primary;
}

PLIndex QLLineGetStringIndexForPosition(QLLineRef line, DRPoint position) {
  return line ? line->object.PositionToCharIndex(position) : kPLNotFound;
}

void QLLineEnumerateCaretOffsets(QLLineRef line, const QLCaretOffsetVisitor& visit) {
  if (!line || !visit) return;
  bool stop = false;
  for (const TLine::CaretInfo& caret : line->object.GetCarets()) {
    visit(caret.offset, caret.character, caret.isLeadingEdge, &stop);
    if (stop) return;
  }
}

DRPathRef QLLineCopyCaretPathForStringIndex(QLLineRef line, PLIndex index) {
  return line && line->object.RunCount() > 0 ? line->object.CopyCaretPath(index).detach() : nullptr;
}

DRPathRef QLLineCopyHighlightPathForStringRange(QLLineRef line, PLRange range) {
  return line ? line->object.CopyHighlightPath(range).detach() : nullptr;
}
