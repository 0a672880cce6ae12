// Measuring and positioning the glyphs of a line again, after something was put into it.
#include "layout/model/TLine.h"
#include "layout/typesetting/TIntegerizationEngine.h"
#include "shaping/TRunGlue.h"
#include "shaping/composition/TCompositionEngine.h"
#include "vxt/kerning/TKerningEngine.h"

void TLine::ResetLine(const TCharStream& stream) {
  if (fRuns.empty()) return;
  for (QLRun* object : fRuns) {
    TRun& run = object->run();
    if (run.attributes.Has(TAttributes::kHasRunDelegate)) continue;
    run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
    if (run.rareData) run.rareData->stretchFactors.clear();
  }
  TRunGlue glyphs(*this);
  TKerningEngine::PositionGlyphs(glyphs, stream, kEncodingHasMarks);
  TCompositionEngine::AdjustSpacing(*this, stream);
  if (Has(kLineIntegerMetrics)) TIntegerizationEngine(*this).SnapToIntegerMetrics();
  SyncWithRuns();
}
