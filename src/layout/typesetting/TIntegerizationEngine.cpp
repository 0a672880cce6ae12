/*
 * Rounds both dimensions of every advance in runs with the integer metrics attribute, halves away
 * from zero.
 */
#include "layout/typesetting/TIntegerizationEngine.h"

#include <cmath>

void TIntegerizationEngine::SnapToIntegerMetrics() {
  for (PLIndex i = 0; i < fLine.RunCount(); ++i)
    if (fLine.RunAt(i).attributes.HasRare(TAttributes::kIntegerMetrics))
      SnapRunToIntegerMetrics(fLine.RunAt(i));
}

void TIntegerizationEngine::SnapRunToIntegerMetrics(TRun& run) {
  TStorageRange& glyphs = run.storageRange;
  for (PLIndex i = 0; i < glyphs.Length(); ++i) {
    const DRSize advance = glyphs.AdvanceAt(i);
    // Each glyph is rounded alone, so differences add up: three advances of 7.4 make 21.
    glyphs.SetAdvance(i, {std::round(advance.width), std::round(advance.height)});
  }
}
