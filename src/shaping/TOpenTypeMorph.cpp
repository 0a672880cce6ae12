#include "shaping/TOpenTypeMorph.h"

#include "core/ThreadStack.h"
#include "fonts/features/RequestedOTFeatures.h"
#include "shaping/TLayoutTables.h"
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"

namespace {

constexpr PLRange kAllGlyphs{0, -1};

// For the passes that need to know what an engine found out about each glyph.
class AttachedAuxData {
 public:
  AttachedAuxData(TRunGlue& glyphs, TGlyphAuxDataList& auxData)
      : fGlyphs(glyphs), fBefore(std::exchange(glyphs.auxData, &auxData)) {}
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

  OTL::GlyphLookups plan;
  PlanFirstFeatures(plan);
  const EngineFeatures features = ApplyShapingEngine(plan, sync);
  if (!fGSUB->LangSys()) return true;
  if (fGlyphs.RunCount() > 1) {
    PlanFeaturesOfRuns(features, plan);
  } else {
    PlanFeatures(features, plan);
  }
  // The engine of Arabic has put its features in order already.
  if (fSystem.script != USCRIPT_ARABIC) plan.SortLookups();
  const bool isFinished = fGSUB->ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
  if (fIsStretching) JoiningScriptShapingEngine::FinishStretching(*fText, fGlyphs);
  return isFinished;
}

// What a variable font exchanges at its coordinates is there before anything else looks at the glyphs.
void TOpenTypeMorph::ApplyRequiredVariations(SyncState& sync) {
  OTL::GlyphLookups plan;
  plan.SetLookupsInRange(fGSUB->GetSingleSubstLookups({{Tag("rvrn"), 1}}), kAllGlyphs);
  fGSUB->ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
}

void TOpenTypeMorph::PlanFirstFeatures(OTL::GlyphLookups& plan) const {
  const bool isForward = fGlyphs.Direction() > 0;
  const OTL::FeatureBuffer features{{Tag("ccmp"), 1},
                                    {Tag("locl"), 1},
                                    {isForward ? Tag("ltra") : Tag("rtla"), 1},
                                    {isForward ? Tag("ltrm") : Tag("rtlm"), 1}};
  plan.SetLookupsInRange(fGSUB->GetLookups(features), kAllGlyphs);
}

const OTL::PlannedLookups& TOpenTypeMorph::LookupsFor(const TFont& font,
                                                      const EngineFeatures& features) const {
  return TFeatureLookups::Of(font).Get(font.GetFeatureSettings(), *fGSUB,
                                       {fSystem.script, fSystem.langSys, fGlyphs.IsVertical(), features});
}

void TOpenTypeMorph::PlanFeatures(const EngineFeatures& features, OTL::GlyphLookups& plan) const {
  plan.SetLookupsInRange(LookupsFor(fFont, features), {0, fGlyphs.length()});
}

// Each run has the features that its own font asks for. Contextual lookups see the glyphs of all runs, but no
// ligature is formed across two of them.
void TOpenTypeMorph::PlanFeaturesOfRuns(const EngineFeatures& features, OTL::GlyphLookups& plan) const {
  OTL::PlannedLookups ligatures;
  if (fSystem.script != USCRIPT_ARABIC) {
    OTL::FeatureBuffer optional;
    GetOTFeaturesForOptionalLigatures(fGSUB->GetFeatures(), optional);
    ligatures = fGSUB->GetLookups(optional);
  }
  PLIndex start = 0;
  for (PLIndex i = fGlyphs.FirstRun(); i < fGlyphs.FirstRun() + fGlyphs.RunCount(); ++i) {
    const TRun& run = fGlyphs.Line().RunAt(fGlyphs.PhysicalRunIndexFromLogical(i));
    const PLRange glyphs{start, run.GlyphCount()};
    for (const OTL::PlannedLookup& lookup : LookupsFor(run.Font(), features)) {
      if (std::ranges::binary_search(ligatures, lookup)) {
        plan.SetLookupInRange<false>(lookup, glyphs);
      } else {
        plan.SetLookupInRange<true>(lookup, glyphs);
      }
    }
    start = glyphs.end();
  }
}

void TOpenTypeMorph::ApplyVerticalGlyphs() {
  if (!StackHasAvailable(16'384)) return;
  const AttachedAuxData attached(fGlyphs, fAuxData);
  const OTL::FeatureList offered = fGSUB->GetFeatures();
  const uint32_t tag = offered.Has(Tag("vrt2")) ? Tag("vrt2") : Tag("vert");
  if (!offered.Has(tag)) return;
  OTL::GlyphLookups plan;
  plan.SetLookupsInRange(fGSUB->GetSingleSubstLookups({{tag, 1}}), {0, fGlyphs.length()});
  if (plan.empty()) return;
  OTL::AllGlyphBits coverage;
  fGlyphs.DetermineCoverage(OTL::ClearedGlyphBits(coverage, fGlyphs.FontGlyphCount()));
  SyncState sync;
  fGSUB->ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
  fGlyphs.ForgetCoverage();
}
