// Measuring and positioning the glyphs of a line again, after something was put into it.
#include "layout/typesetting/TIntegerizationEngine.h"
#include "positioning/kerning/TKerningEngine.h"
#include "shaping/composition/TCompositionEngine.h"
#include "text/TLine.h"
#include "text/glue/TRunGlue.h"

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
  // Runs that have taken their width in the line stay as they are. Tracking replaces runs, but adds none.
  std::vector<std::pair<PLIndex, TPLRef<QLRun>>> sized;
  for (PLIndex index = 0; index < RunCount(); ++index) {
    if (RunAt(index).attributes.Has(TAttributes::kSpecialWidth)) {
      sized.emplace_back(index, fRuns[size_t(index)]);
      DetachRun(index);
    }
    TRun& run = RunAt(index);
    fGlyphCount -= RemoveKashidas(run, fStringRange.location);
    if (run.attributes.Has(TAttributes::kHasRunDelegate)) continue;
    run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
  }
  TRunGlue glyphs(*this);
  TKerningEngine::PositionGlyphs(glyphs, stream, kEncodingHasMarks);
  TCompositionEngine::AdjustSpacing(*this, stream);
  for (auto& [index, run] : sized) ReplaceRun(index, std::move(run));
  if (Has(kLineIntegerMetrics)) TIntegerizationEngine(*this).SnapToIntegerMetrics();
  SyncWithRuns();
}
