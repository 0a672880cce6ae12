// Lines for clients: copies of a part of the paragraph line, with their runs in visual order and their tabs
// in place. A line without anything special needs nothing but the copy.
#include "layout/typesetting/TRunReorder.h"
#include "layout/typesetting/TTabEngine.h"
#include "layout/typesetting/TTypesetter.h"
#include "text/Ranges.h"

void TTypesetter::FillLine(TLine& line, double width, double offset) {
  line = std::move(static_cast<TLine&>(*this));
  if (line.Has(kLineNeedsFinishing)) FinishLineFill(GetContext(), line, width, offset);
}

void TTypesetter::FillLine(TLine& line, PLRange range, double width, double offset) const {
  FillLine(GetContext(), line, range, width, offset);
}

void TTypesetter::FillLine(const TypesetterContext& context, TLine& line, PLRange range, double width,
                           double offset) {
  line.CopyStringRange(context.line, range);
  if (line.Has(kLineNeedsFinishing)) FinishLineFill(context, line, width, offset);
}

void TTypesetter::FinishLineFill(const TypesetterContext& context, TLine& line, double width, double offset) {
  MakeLineConsistent(context, line);
  ReorderRunsIfNecessary(context, line);
  line.UpdateWidth(offset);
  if (line.Has(kLineTabs)) TTabEngine(line, context.text).FinishTabs(offset, width);
  line.fFillOffset = offset;
}

void TTypesetter::ReorderRunsIfNecessary(const TypesetterContext& context, TLine& line) {
  if (!line.Has(kLineBidi) || context.layoutSkipped) return;
  if (context.levelsSlot) {
    TRunReorder::ReorderRuns(*GetLevelsProvider(context), line);
  } else {  // a part of a finished line
    TRunReorder::ReorderRuns(line, context.line.Has(kLineRightToLeftParagraph));
  }
}

// Runs that decide on their width themselves do so by their place in the line.
double TLine::UpdateWidth(double offset) {
  if (!Has(kLineSpecialWidths)) return 0;
  fRunArray.reset();
  const bool isRightToLeft = Has(kLineRightToLeftParagraph);
  double position = 0, change = 0;
  for (PLIndex i = 0; i < RunCount(); ++i) {
    const PLIndex index = isRightToLeft ? RunCount() - 1 - i : i;
    const double width = RunAt(index).storageRange.Width() + RunAt(index).InitialAdvance().width;
    if (RunAt(index).CanUpdateWidth()) {
      DetachRun(index);
      TRun& run = RunAt(index);
      change += run.UpdateWidth(this, index, position + offset + change);
      const double baseline = run.attributes.BaselineOffset();
      fAscent = std::max(fAscent, run.GetAscent() + baseline);
      fDescent = std::max(fDescent, run.GetDescent() - baseline);
    }
    position += width;
  }
  fWidth += change;
  return change;
}
