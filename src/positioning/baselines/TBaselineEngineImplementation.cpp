/*
 * Turns a pair of baseline tables, the font's and the reference, into one shift for all runs of a
 * script. AlignBaselinesForRuns() picks the baseline, ShiftFor() takes the difference, and
 * ApplyToRuns() splits off the runs and sets it. A baseline that either side lacks gives no shift,
 * and the false that results lets the caller try another engine.
 */
#include "positioning/baselines/TBaselineEngineImplementation.h"

bool TBaselineEngineImplementation::SplitRunAt(PLIndex index, PLIndex character) {
  const TRun& run = fInfo.line.RunAt(index);
  if (run.IsReorderedAcross(character)) return false;
  // The split position counts from the start of the run: character 14 in a run that starts at 10
  // splits at 4.
  return fInfo.line.SplitRun(index, character - run.stringRange.location,
                             TRun::SubrangingStyle::BetweenClusters);
}

BaselineClass TBaselineEngineImplementation::ExplicitClass() const {
  const auto& baseline = fInfo.firstRun.attributes.baseline;
  return baseline ? BaselineClass(baseline->baselineClass) : kNoBaseline;
}

BaselineClass TBaselineEngineImplementation::ClassOfScript() const {
  const bool isScaled = fInfo.firstRun.attributes.Has(TAttributes::kSecondaryTextScale);
  // Small text in a hanging script is aligned by its Roman baseline instead.
  return fInfo.defaultClass == kBaselineHanging && isScaled ? kBaselineRoman : fInfo.defaultClass;
}

std::optional<double> TBaselineEngineImplementation::ShiftFor(BaselineClass baseline) const {
  // The range is checked first, since a class past the end must not index the arrays. A reference
  // of -2 and a font value of -1.5 give a shift of -0.5.
  if (baseline >= kBaselineClassCount || !fInfo.reference[baseline] || !fInfo.font[baseline]) return {};
  return *fInfo.reference[baseline] - *fInfo.font[baseline];
}

bool TBaselineEngineImplementation::ApplySameBaselineToAllGlyphs(BaselineClass baseline) {
  const std::optional<double> shift = ShiftFor(baseline);
  if (!shift) return false;
  // A text that is laid out again may have the shift from before.
  if (*shift == 0 && !fInfo.firstRun.attributes.HasMovedBaseline()) return true;
  ApplyToRuns([&](TRun& run) {
    // What a run delegate asks for lies about the middle of a column.
    const bool isRoom =
        fInfo.line.Has(TLine::kLineVertical) && run.attributes.Has(TAttributes::kHasRunDelegate);
    run.attributes.SetBaselineShift(isRoom ? 0 : *shift);
    // The result of ApplyToRuns() is not used here; having a shift is what counts as aligned.
    return false;
  });
  return true;
}

bool TBaselineEngineImplementation::AlignBaselinesForRuns() {
  if (!CanProcess()) return false;
  // A class that the text asks for is not replaced by another one when it has no shift.
  if (ExplicitClass() != kNoBaseline) return ApplySameBaselineToAllGlyphs(ExplicitClass());

  const BaselineClass baseline = ClassOfScript();
  // Ideographs align best on the ideographic character face (ICF).
  const uint32_t script = fInfo.scriptTag;
  const bool isEastAsian =
      script == Tag("hang") || script == Tag("hani") || script == Tag("jamo") || script == Tag("kana");
  if (isEastAsian && baseline == kBaselineIdeographicLow && ApplySameBaselineToAllGlyphs(kBaselineICFBottom))
    return true;
  if (isEastAsian && baseline == kBaselineIdeographicHigh && ApplySameBaselineToAllGlyphs(kBaselineICFTop))
    return true;
  // Reached by East Asian text too, when the font or the reference lacks the ICF edge.
  return ApplySameBaselineToAllGlyphs(baseline);
}

TGenericBaselineEngine::TGenericBaselineEngine(TBaselineScriptRunInfo& info)
    : TBaselineEngineImplementation(info) {
  // Replaces what an earlier engine left here. A vertical font gets no synthesized values, so it
  // can be shifted only by baselines that the text tells.
  info.font = TBaselineInfo::Of(info.firstRun.attributes);
  if (!Font().IsVertical()) SynthesizeMissingBaselines(Font(), info.font, 0);
}
