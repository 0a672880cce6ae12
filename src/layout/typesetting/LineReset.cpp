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
  // Runs that have taken their width in the line keep it.
  struct Sized {
    TRun* run;
    TStorageRange glyphs;
    DRSize initialAdvance;
  };
  std::vector<Sized> sized;
  for (QLRun* object : fRuns) {
    TRun& run = object->run();
    fGlyphCount -= RemoveKashidas(run, fStringRange.location);
    if (run.attributes.Has(TAttributes::kSpecialWidth)) {
      sized.push_back({&run, run.storageRange, run.InitialAdvance()});
      sized.back().glyphs.DetachStorage();
    }
    if (run.attributes.Has(TAttributes::kHasRunDelegate)) continue;
    run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
  }
  TRunGlue glyphs(*this);
  TKerningEngine::PositionGlyphs(glyphs, stream, kEncodingHasMarks);
  TCompositionEngine::AdjustSpacing(*this, stream);
  for (const auto& [run, glyphs, initialAdvance] : sized) {
    run->storageRange = glyphs;
    run->EnsureRareData().initialAdvance = initialAdvance;
  }
  if (Has(kLineIntegerMetrics)) TIntegerizationEngine(*this).SnapToIntegerMetrics();
  SyncWithRuns();
}
