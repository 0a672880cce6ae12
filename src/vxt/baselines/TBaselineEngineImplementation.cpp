#include "vxt/baselines/TBaselineEngineImplementation.h"

void MoveBaseline(TRun& run, double by) {
  if (by == 0) return;
  run.attributes.EnsureRareData().baselineOffset += by;
  run.attributes.baselineOffsetApplied = true;
}

bool TBaselineEngineImplementation::ApplySameBaselineToAllGlyphs(BaselineClass baseline) {
  if (baseline >= kBaselineClassCount || !fInfo.reference[baseline] || !fInfo.font[baseline]) return false;
  const double shift = *fInfo.reference[baseline] - *fInfo.font[baseline];
  if (shift == 0) return true;
  ApplyToRuns([=](TRun& run) {
    MoveBaseline(run, shift);
    return false;
  });
  return true;
}

bool TBaselineEngineImplementation::AlignBaselinesForRuns() {
  if (!CanProcess()) return false;
  const TAttributes& attributes = fInfo.firstRun.attributes;
  if (attributes.baseline && attributes.baseline->baselineClass != kNoBaseline)
    return ApplySameBaselineToAllGlyphs(BaselineClass(attributes.baseline->baselineClass));

  BaselineClass baseline = fInfo.defaultClass;
  if (baseline == kBaselineHanging && attributes.Has(TAttributes::kSecondaryTextScale))
    baseline = kBaselineRoman;
  // Ideographs stand best on the box that their ink fills.
  const uint32_t script = fInfo.scriptTag;
  const bool isEastAsian =
      script == Tag("hang") || script == Tag("hani") || script == Tag("jamo") || script == Tag("kana");
  if (isEastAsian && baseline == kBaselineIdeographicLow && ApplySameBaselineToAllGlyphs(kBaselineICFBottom))
    return true;
  if (isEastAsian && baseline == kBaselineIdeographicHigh && ApplySameBaselineToAllGlyphs(kBaselineICFTop))
    return true;
  return ApplySameBaselineToAllGlyphs(baseline);
}

TGenericBaselineEngine::TGenericBaselineEngine(TBaselineScriptRunInfo& info)
    : TBaselineEngineImplementation(info) {
  info.font = TBaselineInfo::Of(info.firstRun.attributes);
  if (!Font().IsVertical()) SynthesizeMissingBaselines(Font(), info.font, 0);
}
