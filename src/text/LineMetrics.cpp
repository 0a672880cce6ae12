// The metrics of a line, and the flags that its runs set for finishing and drawing it.
#include <algorithm>
#include <limits>

#include "text/TLine.h"

namespace {

// Each condition gives its own bit or 0, so the results can be joined with |. A run may have no
// base font, hence the check of face before it is asked.
uint32_t FlagsOf(const TRun& run) {
  const TAttributes& attributes = run.attributes;
  const TStorageRange& glyphs = run.storageRange;
  const bool isStretched = run.rareData && !run.rareData->stretchFactors.empty();
  const bool hasReferences = attributes.baseline && attributes.baseline->hasReferenceInfo;
  const TBaseFont* const face = run.Font().GetBaseFont();
  const auto when = [](bool isSet, TLine::Flags flag) { return isSet ? uint32_t(flag) : 0; };
  return when(glyphs.Level() != 0, TLine::kLineBidi) |
         when(glyphs.Has(TStorageRange::kHasTabs), TLine::kLineTabs) |
         when(run.glyphOrder == TRun::GlyphOrder::Broken, TLine::kLineBrokenRuns) |
         when(attributes.Has(TAttributes::kSpecialWidth), TLine::kLineSpecialWidths) |
         when(attributes.Has(TAttributes::kHasRuby), TLine::kLineRuby) |
         when(attributes.textMatrix || isStretched, TLine::kLineTransformed) |
         when(attributes.Has(TAttributes::kChangesSpacing), TLine::kLineTracking) |
         when(attributes.decoration & TAttributes::kHasBackgroundColor, TLine::kLineBackgrounds) |
         when(glyphs.Has(TStorageRange::kHasDeletedGlyphs), TLine::kLineDeletedGlyphs) |
         when(hasReferences || (face && face->HasScriptSpecificMetrics()), TLine::kLineScriptMetrics) |
         when(attributes.GetCompositionLanguage() >= QLCompositionLanguage(2), TLine::kLineComposition) |
         when(attributes.HasRare(TAttributes::kIntegerMetrics), TLine::kLineIntegerMetrics);
}

}  // namespace

// Adds one run to the totals, which lets a line grow run by run. Sums and maxima cannot be taken
// back here, so a line that loses a run needs SyncWithRuns.
void TLine::UpdateCachedMetricsForRun(TRun& run) {
  fGlyphCount += run.GlyphCount();
  fWidth += run.storageRange.Width() + run.InitialAdvance().width;
  fFlags |= FlagsOf(run);

  const double baseline = run.attributes.BaselineOffset();
  // A raised run reaches higher and hangs less: ascent 10, descent 4 and offset 3 give 13 and 1.
  fAscent = std::max(fAscent, run.GetAscent() + baseline);
  fDescent = std::max(fDescent, run.GetDescent() - baseline);
  fLeading = std::max(fLeading, run.GetLeading());
}

void TLine::SyncWithRuns() {
  fWidth = fAscent = fDescent = 0;
  // Leading may be negative, and a start of 0 would hide that in the maximum. A line without runs
  // keeps this lowest value.
  fLeading = std::numeric_limits<double>::lowest();
  fGlyphCount = 0;
  // Flags outside the mask are set again only by runs that still call for them.
  fFlags &= kLineKeptFlags;
  for (QLRun* run : fRuns) {
    // The run's own cache comes first, because the totals are read from it.
    run->run().UpdateCachedMetrics();
    UpdateCachedMetricsForRun(run->run());
  }
}
