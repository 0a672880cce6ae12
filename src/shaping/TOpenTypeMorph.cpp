/*
 * Plans which lookups apply to which glyphs and has the 'GSUB' reader carry the plans out.
 * ShapeGlyphs substitutes required variations and reorders marks first, as later lookups must see
 * the result. Text that needs no script engine and has one font can take a plan cached with the
 * font; other text has a plan built for it from the first features, the engine's and those of its
 * runs. What the engine finds out about each glyph is attached to the view while this goes on.
 */
#include "shaping/TOpenTypeMorph.h"

#include <map>

#include "core/ThreadStack.h"
#include "faces/features/RequestedOTFeatures.h"
#include "shaping/TLayoutTables.h"
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"

namespace {

constexpr PLRange kAllGlyphs{0, -1};

// For the passes that need to know what an engine found out about each glyph.
class AttachedAuxData {
 public:
  AttachedAuxData(TRunGlue& glyphs, TGlyphAuxDataList& auxData)
      : fGlyphs(glyphs), fBefore(std::exchange(glyphs.auxData, &auxData)) {}
  // The former pointer is put back, so the view doesn't keep one to a list that may be gone.
  ~AttachedAuxData() { fGlyphs.auxData = fBefore; }

 private:
  TRunGlue& fGlyphs;
  TGlyphAuxDataList* fBefore;
};

}  // namespace

bool TOpenTypeMorph::ShapeGlyphs(SyncState& sync) {
  const auto isIgnorable = [](const TRunGlue::TGlyph& glyph) { return glyph.IsIgnorable(); };
  if (fGlyphs.GlyphRangeByTrimming(isIgnorable).length == 0) return true;
  const AttachedAuxData attached(fGlyphs, fAuxData);
  ApplyRequiredVariations(sync);
  ReorderMarks(sync);
  if (!HasShapingEngine() && HasOneFont()) {
    const TFeatureLookups::Plan& plan = PlanWithoutEngine();
    // Without a coverage nothing is known about the glyphs present, so the lookups are run. With
    // one, a text that has none of the plan's triggers is done.
    if (fGlyphs.Coverage() && !fGlyphs.Coverage()->SharesAny(plan.triggers.view())) return true;
    // The cached plan spans all glyphs, so its optional ligatures could join letters of two runs.
    // Where that could happen, the plan is made run by run below.
    if (fGlyphs.RunCount() <= 1 || !plan.hasOptionalLigatures)
      return fGSUB.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan.lookups, sync);
  }

  OTL::GlyphLookups plan;
  PlanFirstFeatures(plan);
  const EngineFeatures features = ApplyShapingEngine(plan, sync);
  if (!fGSUB.LangSys()) return true;
  if (fGlyphs.RunCount() > 1) {
    PlanFeaturesOfRuns(features, plan);
  } else {
    plan.SetLookupsInRange(LookupsFor(fFont, features), {0, fGlyphs.length()});
  }
  // The engine of Arabic has put its features in order already.
  if (fSystem.script != USCRIPT_ARABIC) plan.SortLookups();
  const bool isFinished = fGSUB.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
  if (fIsStretching) JoiningScriptShapingEngine::FinishStretching(*fText, fGlyphs);
  return isFinished;
}

// Required variation alternates ('rvrn') are substituted before any other feature.
void TOpenTypeMorph::ApplyRequiredVariations(SyncState& sync) {
  if (fGSUB.LookupsOf({Tag("rvrn")}).empty()) return;
  OTL::GlyphLookups plan;
  plan.SetLookupsInRange(fGSUB.GetSingleSubstLookups({{Tag("rvrn"), 1}}), kAllGlyphs);
  fGSUB.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
}

void TOpenTypeMorph::PlanFirstFeatures(OTL::GlyphLookups& plan) const {
  constexpr OTL::FeatureTags kFromLeft = {Tag("ccmp"), Tag("locl"), Tag("ltra"), Tag("ltrm")};
  constexpr OTL::FeatureTags kFromRight = {Tag("ccmp"), Tag("locl"), Tag("rtla"), Tag("rtlm")};
  plan.SetLookupsInRange(fGSUB.LookupsOf(fGlyphs.Direction() > 0 ? kFromLeft : kFromRight), kAllGlyphs);
}

const OTL::PlannedLookups& TOpenTypeMorph::LookupsFor(const TFont& font,
                                                      const EngineFeatures& features) const {
  return TFeatureLookups::Of(font).Get(
      font.GetFeatureSettings(), fGSUB,
      {fSystem.script, fGSUB.ScriptTag(), fSystem.langSys, fGlyphs.IsVertical(), features});
}

// Most runs of a group differ in colour only.
bool TOpenTypeMorph::HasOneFont() const {
  for (PLIndex i = 0; i < fGlyphs.RunCount(); ++i)
    if (!(fGlyphs.Line().RunAt(fGlyphs.FirstRun() + i).Font() == fFont)) return false;
  return true;
}

const TFeatureLookups::Plan& TOpenTypeMorph::PlanWithoutEngine() const {
  const TFeatureLookups::PlainRun run{&fGSUB, fSystem.script, fHasPlainOrder, fGlyphs.Direction() < 0,
                                      fGlyphs.IsVertical()};
  return TFeatureLookups::Of(fFont).plans.get(run, [this] {
    const OTL::PlannedLookups& lookups = LookupsFor(fFont, FeaturesWithoutEngine());
    TFeatureLookups::Plan plan;
    PlanFirstFeatures(plan.lookups);
    // The plan is kept for texts of any length, so it can't name a number of glyphs.
    plan.lookups.SetLookupsInRange(lookups, kAllGlyphs);
    plan.lookups.SortLookups();
    plan.triggers = fGSUB.TriggersOf(plan.lookups);
    // Searches the lookups of the text's features only, without the first features. That list must
    // be sorted for the binary search.
    plan.hasOptionalLigatures = std::ranges::any_of(
        OptionalLigatures(),
        [&](const OTL::PlannedLookup& lookup) { return std::ranges::binary_search(lookups, lookup); });
    return plan;
  });
}

OTL::PlannedLookups TOpenTypeMorph::OptionalLigatures() const {
  OTL::FeatureBuffer optional;
  GetOTFeaturesForOptionalLigatures(fGSUB.GetFeatures(), optional);
  return fGSUB.GetLookups(optional);
}

// Each run has the features that its own font asks for. Contextual lookups see the glyphs of all runs, but no
// ligature is formed across two of them.
void TOpenTypeMorph::PlanFeaturesOfRuns(const EngineFeatures& features, OTL::GlyphLookups& plan) const {
  const OTL::PlannedLookups ligatures =
      fSystem.script == USCRIPT_ARABIC ? OTL::PlannedLookups() : OptionalLigatures();
  // The runs of each lookup are gathered first, so that it has one step however often the features change.
  std::map<OTL::PlannedLookup, OTL::GlyphLookups::Spans> spansOfLookups;
  // Adds neighbouring runs that have the same lookups. An ordinary lookup gets one span for them,
  // joined to its last one if they touch: runs of 3 and 2 glyphs give 0 to 5, and a next group of
  // 4 glyphs that shares the lookup makes it 0 to 9. The lookup of an optional ligature keeps the
  // spans 0 to 3, 3 to 5 and 5 to 9, so it stops at each border.
  const auto addRuns = [&](const OTL::PlannedLookups& lookups, const OTL::GlyphLookups::Spans& runs) {
    const PLIndex start = runs.front().glyphs.location, length = runs.back().glyphs.end() - start;
    for (const OTL::PlannedLookup& lookup : lookups) {
      OTL::GlyphLookups::Spans& spans = spansOfLookups[lookup];
      if (spans.empty()) plan.AddLookup(lookup);
      if (std::ranges::binary_search(ligatures, lookup)) {
        spans.insert(spans.end(), runs.begin(), runs.end());
      } else if (!spans.empty() && spans.back().glyphs.end() == start) {
        spans.back().glyphs.length += length;
      } else {
        spans.push_back({{start, length}});
      }
    }
  };
  const TFont* font = nullptr;
  const OTL::PlannedLookups* lookups = nullptr;
  OTL::GlyphLookups::Spans runs;  // that follow each other and have those lookups
  PLIndex start = 0;
  for (PLIndex i = fGlyphs.FirstRun(); i < fGlyphs.FirstRun() + fGlyphs.RunCount(); ++i) {
    const TRun& run = fGlyphs.Line().RunAt(fGlyphs.PhysicalRunIndexFromLogical(i));
    const OTL::PlannedLookups& ofRun = font == &run.Font() ? *lookups : LookupsFor(run.Font(), features);
    font = &run.Font();
    // Lists are compared by content too, as two fonts may ask for the same lookups. Their runs
    // then stay in one group.
    if (lookups && lookups != &ofRun && !std::ranges::equal(*lookups, ofRun)) {
      addRuns(*lookups, runs);
      runs.clear();
    }
    lookups = &ofRun;
    runs.push_back({{start, run.GlyphCount()}});
    start += run.GlyphCount();
  }
  // No change of lookups follows the last group, so it is added here. This needs at least one run,
  // which the caller has checked.
  addRuns(*lookups, runs);
  for (const auto& [lookup, spans] : spansOfLookups) plan.SetLookupsInSpans({&lookup, 1}, spans);
}

void TOpenTypeMorph::ApplyVerticalGlyphs() {
  // With little stack left the glyphs stay as they are.
  if (!StackHasAvailable(16'384)) return;
  const AttachedAuxData attached(fGlyphs, fAuxData);
  // Neither has all forms in every font.
  const OTL::FeatureBuffer features{{Tag("vert"), 1}, {Tag("vrt2"), 1}};
  OTL::GlyphLookups plan;
  plan.SetLookupsInRange(fGSUB.GetSingleSubstLookups(features), {0, fGlyphs.length()});
  if (plan.empty()) return;
  OTL::PresentGlyphs coverage;
  fGlyphs.DetermineCoverage(&coverage);
  SyncState sync;
  fGSUB.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
  // The coverage lies on this function's stack, so the view must let go of it before the function
  // ends.
  fGlyphs.ForgetCoverage();
}
