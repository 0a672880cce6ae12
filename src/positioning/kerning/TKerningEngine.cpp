/*
 * Splits a line into stretches of similar runs, positions each with OpenType or the font's other
 * kerning tables, then places combining marks and adds tracking. The kerning status goes by
 * reference through the OpenType step, and once it is Done the other tables are left alone. The
 * entry for clients goes by ranges of characters instead of runs and adds no tracking; it answers
 * whether the glyphs could be placed, where the others answer whether anything changed.
 */
#include "positioning/kerning/TKerningEngine.h"

#include <quillet/QLFontShaping.h>

#include "core/ThreadStack.h"
#include "faces/TBaseFont.h"
#include "positioning/justification/TTrackingEngine.h"
#include "positioning/kerning/TVXTKernEngine.h"
#include "positioning/kerning/TVXTKerxEngine.h"
#include "shaping/ScriptItemization.h"
#include "shaping/TOpenTypePositioningEngine.h"
#include "shaping/marks/TCombiningEngine.h"

namespace {

constexpr size_t kStackOfPass = 16'384;

KerningStatus KerningOf(const TRun& run) {
  double amount = 0;
  return run.attributes.GetKernSetting(&amount) ? KerningStatus::Open : KerningStatus::Off;
}

// Narrows the view to its first runs that can be kerned as one sequence of glyphs.
void DetermineSimilarRuns(TRunGlue& glyphs) {
  const TLine& line = glyphs.Line();
  const PLIndex start = glyphs.FirstRun(), end = start + glyphs.RunCount();
  const TRun& first = line.RunAt(start);
  // All of these must agree, since the whole stretch is positioned with the font and the kerning
  // status of its first run.
  const auto isSimilar = [&](const TRun& run) {
    return run.storageRange.Level() == first.storageRange.Level() && run.scriptCode == first.scriptCode &&
           first.Font().Compare(run.Font(), false) && KerningOf(run) == KerningOf(first);
  };
  // The first run belongs without a test, so the range is never empty and the loop in KernGlyphs
  // always moves on.
  PLIndex next = start + 1;
  while (next < end && isSimilar(line.RunAt(next))) ++next;
  if (next < end) glyphs.SetRunRange({start, next - start});
}

// Needs a font that has a base font; PositionSimilarRuns turns back earlier when there is none.
bool HasKerxTable(const TFont& font) { return font.GetBaseFont()->GetCommonTable(Tag("aker")); }

// With 'kerx', or else with 'kern'. What the engine answers; none when the font has no sound table.
std::optional<bool> KernWithOtherTables(TRunGlue& glyphs, SyncState& sync, KerningStatus kerning) {
  if (const PLData* const table = glyphs.BaseFont().GetCommonTable(Tag("aker"))) {
    if (TVXTKerxEngine engine(glyphs, *table); engine.HasTable()) return engine.KernRuns(sync, kerning);
  }
  if (const PLData* const table = glyphs.BaseFont().GetCommonTable(Tag("kern"))) {
    // Off is handed on and does not end the work here: the engine still runs with it.
    if (IsKerningTurnedOff(glyphs.Font().GetFeatureSettings())) kerning = KerningStatus::Off;
    if (TVXTKernEngine engine(glyphs, *table); engine.HasTable()) return engine.KernRuns(sync, kerning);
  }
  return std::nullopt;
}

void PositionSimilarRuns(TRunGlue& glyphs, const TCharStream& text, SyncState& sync) {
  const TRun& first = glyphs.Line().RunAt(glyphs.FirstRun());
  if (!first.Font().GetBaseFont()) return;
  KerningStatus kerning = KerningOf(first);
  OTL::PresentGlyphs coverage;
  const bool hasStack = StackHasAvailable(kStackOfPass);
  // The coverage lives in this frame and the view is told of it, so ForgetCoverage has to come
  // before the return. With too little stack left, both this and the OpenType step are left out,
  // and only the other tables are tried.
  if (hasStack) glyphs.DetermineCoverage(&coverage);
  sync.changed |= glyphs.FilterJoiners();
  const bool prefersKerx = !(first.shapingBits & TRun::kShapedWithOpenType) && HasKerxTable(first.Font());
  if (!prefersKerx && hasStack) TOpenTypePositioningEngine(glyphs, &text).PositionRuns(sync, kerning);
  if (kerning != KerningStatus::Done) KernWithOtherTables(glyphs, sync, kerning);
  glyphs.ForgetCoverage();
}

struct TrackedRuns {
  double amount;
  PLRange runs;
};
using TrackList = TInlineVector<TrackedRuns, 30>;

void AppendTrackAmountForRunIndex(TrackList& tracks, double amount, PLIndex run) {
  if (amount == 0) return;
  // Amounts of 2, 2, 0 and 2 make two entries, one for runs 0 and 1 and one for run 3: the gap
  // keeps the last from joining.
  if (!tracks.empty() && tracks.back().amount == amount && tracks.back().runs.end() == run) {
    ++tracks.back().runs.length;
  } else {
    tracks.push_back({amount, {run, 1}});
  }
}

}  // namespace

bool TKerningEngine::PositionGlyphs(TRunGlue& glyphs, const TCharStream& text, uint32_t encodingFlags) {
  if (glyphs.length() == 0) return false;
  bool changed = KernGlyphs(glyphs, text, encodingFlags);
  TLine& line = glyphs.Line();
  TrackList tracks;
  for (PLIndex run = 0; run < line.RunCount(); ++run) {
    const TAttributes& attributes = line.RunAt(run).attributes;
    double amount = 0;
    if (attributes.rareData) attributes.GetKernSetting(&amount);
    AppendTrackAmountForRunIndex(tracks, amount, run);
  }
  // Every entry is applied even when something has changed already, as |= does not cut short.
  for (const auto& [amount, runs] : tracks) changed |= TTrackingEngine::TrackRuns(line, text, runs, amount);
  return changed;
}

bool TKerningEngine::KernGlyphs(TRunGlue& glyphs, const TCharStream& text, uint32_t encodingFlags) {
  SyncState sync;
  do {
    DetermineSimilarRuns(glyphs);
    PositionSimilarRuns(glyphs, text, sync);
  } while (glyphs.NextRunRange(glyphs.RunCount()));
  if (encodingFlags & kEncodingHasMarks) sync.changed |= TCombiningEngine(glyphs, text).PlaceCombiningMarks();
  return sync.changed;
}

bool TKerningEngine::PositionGlyphs(TRunGlue& glyphs, ShapingType type, const ScriptAndLangSys* system,
                                    const PLString* language, const TCharStream* text, uint32_t options) {
  const KerningStatus asked =
      options & kQLFontShapingAppliesKerning ? KerningStatus::Open : KerningStatus::Off;
  KerningStatus kerning = asked;
  SyncState sync;
  glyphs.FilterJoiners();
  bool isPlaced = true;
  // Marks that were composed with their bases count on the anchors that 'GPOS' has for the others.
  const bool prefersKerx = type != ShapingType::OpenType && !(options & kQLFontShapingCombinesMarks) &&
                           HasKerxTable(glyphs.Font());
  if (!prefersKerx) {
    const ScriptAndLangSys found = system ? *system : GetInitialScriptAndLangSys(language, glyphs.Font());
    NoteScriptRanges(glyphs, text, found);
    const PLRange all = glyphs.CharRange();
    for (PLIndex start = all.location; start < all.end();) {
      PLRange characters{start, all.end() - start};
      // Each range starts from what was asked, as the engine may set its status to Done. A single
      // Done then keeps the other tables away from all the glyphs.
      KerningStatus ofScript = asked;
      isPlaced &= TOpenTypePositioningEngine(glyphs, text, found, characters).PositionRuns(sync, ofScript);
      if (ofScript == KerningStatus::Done) kerning = ofScript;
      // The next start is read back from the range: if 0 to 10 was cut down to 0 to 4, the next
      // turn begins at 4.
      start = characters.end();
    }
    // The view has to cover all characters again before the other tables get it.
    glyphs.ResetCharRange(all);
  }
  if (kerning != KerningStatus::Done)
    isPlaced = KernWithOtherTables(glyphs, sync, kerning).value_or(isPlaced);
  return isPlaced;
}
