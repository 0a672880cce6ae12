#include "layout/typesetting/TTabEngine.h"

#include <algorithm>
#include <optional>

#include "core/TCharStreamIterator.h"
#include "fonts/TASCIIDataCache.h"
#include "platform/plinth/PLLineEnds.h"
#include "text/Ranges.h"

void TTabEngine::FinishTabs(double offset, double width) {
  if (width < kUnlimited) fTextEnd = fLine.StringRange().end() - fLine.GetTrailingWhitespace().characters;
  ApplyTabs(offset, width);
}

TTabEngine::Result TTabEngine::ApplyTabs(double offset, double width) {
  Result result;
  if (fLine.RunCount() == 0 || !fLine.RunAt(0).attributes.GetTabStopsPresent()) return result;
  fLimit = offset + width;
  double pen = offset - fLine.GetHangingWidthAtStart();
  const PLIndex count = fLine.RunCount();
  for (PLIndex i = fDirection > 0 ? 0 : count - 1; i >= 0 && i < count; i += fDirection) {
    const double initial = fLine.RunAt(i).InitialAdvance().width;
    if (fDirection > 0) pen += initial;
    if (fLine.RunAt(i).storageRange.Has(TStorageRange::kHasTabs)) {
      fLine.DetachRun(i);
      if (!PlaceTabs(i, pen, result)) break;
    }
    pen += fLine.RunAt(i).storageRange.Width();
    if (fDirection < 0) pen += initial;
  }
  fLine.SyncWithRuns();
  return result;
}

// False when the line ends with one of them.
bool TTabEngine::PlaceTabs(PLIndex runIndex, double pen, Result& result) {
  TRun& run = fLine.RunAt(runIndex);
  TStorageRange& glyphs = run.storageRange;
  PLIndex tab = glyphs.FindTabGlyph(FirstGlyph(glyphs), fDirection, &pen);
  while (tab >= 0 && tab < glyphs.Length()) {
    TTextTab stop;
    if (!run.attributes.GetTabStopForLocation(std::max(pen, fLastStop), &stop)) {
      result = {glyphs.StringIndexAt(tab), pen, true};
      return false;
    }
    const bool isBehindText = glyphs.StringIndexAt(tab) >= fTextEnd;
    const double advance =
        isBehindText ? AdvanceAtLineEnd(stop, pen) : AdvanceToStop(stop, pen, runIndex, tab);
    glyphs.SetAdvance(tab, {advance, glyphs.AdvanceAt(tab).height});
    pen += advance;
    fLastStop = stop.location;
    if (pen > fLimit) return false;
    tab = glyphs.FindTabGlyph(tab + fDirection, fDirection, &pen);
  }
  return true;
}

// Such a tab aligns nothing. It reaches the margin at most, and takes no room where the line breaks.
double TTabEngine::AdvanceAtLineEnd(const TTextTab& stop, double pen) const {
  const PLIndex end = fLine.StringRange().end();
  const bool endsParagraph = end == fText.end() || PLEndsLine(TCharStreamIterator(fText).GetChar(end - 1));
  return endsParagraph ? std::max(std::min(stop.location, fLimit) - pen, 0.0) : 0;
}

// The text behind the tab stands at the stop by its alignment. In a line that is filled from the right, text
// that begins at the stop is aligned to the right.
double TTabEngine::AdvanceToStop(const TTextTab& stop, double pen, PLIndex runIndex, PLIndex tab) const {
  const double way = stop.location - pen;
  if (stop.options) {
    const auto* const terminators = stop.options->value<PLCharacterSet>(kQLTabColumnTerminatorsAttributeName);
    if (terminators) return way - CalculateCylinderWidth(runIndex, tab, way, terminators);
  }
  switch (stop.alignment) {
    case QLTextAlignment::Left:
      if (fDirection < 0) {
        const double column = CalculateCylinderWidth(runIndex, tab, way);
        return column < way ? way - column : way;
      }
      return way;
    case QLTextAlignment::Right:
      return fDirection < 0 ? way : way - CalculateCylinderWidth(runIndex, tab, way);
    case QLTextAlignment::Center: {
      const double half = std::max(std::min(way, fLimit - stop.location), 0.0);
      const double column = CalculateCylinderWidth(runIndex, tab, 2 * half);
      return column == way ? 0 : way - column / 2;
    }
    case QLTextAlignment::Justified:
    case QLTextAlignment::Natural:
      return way;
  }
  return 0;
}

// A whole number stands as if a point followed, so that the digits of a column stand below each other.
double TTabEngine::HalfOfMissingPoint(PLIndex runIndex, const PLCharacterSet& terminators) const {
  const auto& advances = fLine.RunAt(runIndex).Font().InitASCIIDataCache().Advances();
  for (const char16_t point : {u'.', u','})
    if (terminators.contains(point)) return advances[TASCIIDataCache::IndexOf(point)] / 2;
  return 0;
}

// Of the text up to the next tab, or to the middle of a terminator. A number without one ends where it would
// stand: from the right, that is before all of its digits, and the width can be negative.
double TTabEngine::CalculateCylinderWidth(PLIndex runIndex, PLIndex tab, double maximum,
                                          const PLCharacterSet* terminators) const {
  TCharStreamIterator text(fText);
  double width = 0;
  std::optional<double> endOfNumber;
  const double half = terminators ? HalfOfMissingPoint(runIndex, *terminators) : 0;
  const auto widthWithoutPoint = [&] {
    if (!(width > 0)) return 0.0;
    return std::min(endOfNumber ? *endOfNumber - half : width + half, maximum);
  };
  PLIndex glyph = tab + fDirection;
  while (width < maximum) {
    const TStorageRange& glyphs = fLine.RunAt(runIndex).storageRange;
    if (terminators && fDirection < 0 && !glyphs.IsRightToLeft() && !endOfNumber) endOfNumber = width;
    for (; glyph >= 0 && glyph < glyphs.Length() && width < maximum; glyph += fDirection) {
      const uint32_t props = glyphs.PropsAt(glyph);
      if (props & kGlyphTab) return widthWithoutPoint();
      if (props & kGlyphLineBreak) continue;
      const double advance = glyphs.AdvanceWidthAt(glyph);
      PLIndex character = glyphs.StringIndexAt(glyph);
      if (terminators && terminators->contains(text.GetFullChar(character)))
        return std::min(width + advance / 2, maximum);
      width += advance;
    }
    runIndex += fDirection;
    if (runIndex < 0 || runIndex >= fLine.RunCount()) break;
    glyph = FirstGlyph(fLine.RunAt(runIndex).storageRange);
  }
  return widthWithoutPoint();
}
