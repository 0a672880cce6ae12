// Measuring and positioning the glyphs of a line again, after something was put into it.
#include "layout/model/TLine.h"
#include "layout/typesetting/TIntegerizationEngine.h"
#include "shaping/TRunGlue.h"
#include "shaping/composition/TCompositionEngine.h"
#include "vxt/kerning/TKerningEngine.h"

namespace {

// Those of tracking and justification, which are as wide as the space that they fill. Answers how many.
PLIndex RemoveKashidas(TRun& run, PLIndex lineStart) {
  if (!run.rareData || run.rareData->stretchFactors.empty()) return 0;
  run.rareData->stretchFactors.clear();
  TInlineVector<PLIndex, 30> kashidas;
  for (PLIndex i = 0; i < run.GlyphCount(); ++i)
    if (run.storageRange.PropsAt(i) & kGlyphInsertedAsKashida) kashidas.push_back(i);
  run.DeleteGlyphs(lineStart, std::ssize(kashidas), kashidas.data());
  return std::ssize(kashidas);
}

}  // namespace

void TLine::ResetLine(const TCharStream& stream) {
  if (fRuns.empty()) return;
  for (QLRun* object : fRuns) {
    TRun& run = object->run();
    if (run.attributes.Has(TAttributes::kHasRunDelegate)) continue;
    fGlyphCount -= RemoveKashidas(run, fStringRange.location);
    run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
  }
  TRunGlue glyphs(*this);
  TKerningEngine::PositionGlyphs(glyphs, stream, kEncodingHasMarks);
  TCompositionEngine::AdjustSpacing(*this, stream);
  if (Has(kLineIntegerMetrics)) TIntegerizationEngine(*this).SnapToIntegerMetrics();
  SyncWithRuns();
}
