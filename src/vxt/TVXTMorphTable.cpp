/*
 * Runs the chains of a font's 'morx' table over a group of runs in a line, or over a plain view of
 * glyphs. The constructor fetches the table and settles which runs belong together; ShapeGlyphs
 * needs that table, sets up one budget and takes the chains in order. For each chain the feature
 * flags are resolved first, then each subtable they select works on the glyphs its predecessors
 * left. A table that proves broken is given up on the way.
 */
#include "vxt/TVXTMorphTable.h"

#include "faces/ParsedTables.h"
#include "faces/TBaseFont.h"
#include "platform/plinth/PLLog.h"
#include "shaping/FontEngineData.h"
#include "vxt/MorphProbes.h"
#include "vxt/TVXTMorphChain.h"

TVXTMorphTable::TVXTMorphTable(TRunGlue& glyphs)
    : fGlyphs(glyphs),
      fFont(glyphs.HasLine() ? glyphs.Line().RunAt(glyphs.FirstRun()).Font() : glyphs.Font()),
      fTable(CopyMorphTable(*fFont.GetBaseFont())) {
  if (!fTable) return;
  if (!fTable->HasHeader()) {
    Invalidate("Table");
    return;
  }
  if (glyphs.HasLine()) {
    FormGroupOfRuns();
  } else {
    fHasCombiningMarks = glyphs.HasPropertiesForCombining();
  }
  fIsVertical = glyphs.IsVertical();
}

// Collects runs from the first one on while level and font agree with it, and narrows the view to
// them: given equal fonts, levels 0, 0, 1 make a group of two. If the loop reaches the last run,
// the view already fits. Only runs that join the group count towards the combining marks.
void TVXTMorphTable::FormGroupOfRuns() {
  const TLine& line = fGlyphs.Line();
  const uint8_t level = line.RunAt(fGlyphs.FirstRun()).storageRange.Level();
  for (fRuns = {fGlyphs.FirstRun(), 0}; fRuns.length < fGlyphs.RunCount(); ++fRuns.length) {
    const TRun& run = line.RunAt(fRuns.end());
    if (fRuns.length && (run.storageRange.Level() != level || !fFont.Compare(run.Font(), true))) {
      return ViewRuns(fRuns);
    }
    fHasCombiningMarks |= bool(run.shapingBits & TRun::kHasCombiningMarks);
  }
}

void TVXTMorphTable::ViewRuns(PLRange runs) {
  if (runs != PLRange{fGlyphs.FirstRun(), fGlyphs.RunCount()}) fGlyphs.SetRunRange(runs);
}

// Callers return right after this, since the chain they are looking at belongs to the table that
// is let go here.
void TVXTMorphTable::Invalidate(const char* part) {
  PLLog(PLLogLevel::Warning, "Quillet: Invalid 'morx' %s In %@", part, fFont.DebugDescription().get());
  fFont.GetBaseFont()->InvalidateTable(Tag("morx"));
  fTable = nullptr;
}

// False means that a client had no room or that the table proved broken. Glyphs changed before
// that stay changed, and sync.changed tells of them.
bool TVXTMorphTable::ShapeGlyphs(SyncState& sync, const PLString* language) {
  const bool hasSeveralRuns = fRuns.length > 1;
  if (!hasSeveralRuns && TVXTMorphSubtable::GlyphsWorthMorphing(fGlyphs).length == 0) return true;
  // One budget serves all chains, so a later one gets what the earlier ones left. A text of 100
  // glyphs starts with 131072 + 12800 = 143872 steps.
  fBudget = MorphBudget(fGlyphs.length());
  for (const MorxChain& chain : fTable->Chains()) {
    const MorphActionResultCode result =
        hasSeveralRuns ? RunChainWithMultipleFeatureSettings(chain, sync) : RunChain(chain, language, sync);
    if (result == MorphActionResultCode::Stopped) return false;
    if (result == MorphActionResultCode::Invalid || !chain.IsComplete()) {
      Invalidate("Subtable");
      return false;
    }
  }
  // Asked last, when the chains that are there have already been run.
  if (fTable->IsComplete()) return true;
  Invalidate("Chain");
  return false;
}

uint32_t TVXTMorphTable::ResolveFlags(const MorxChain& chain, const PLString* language) const {
  if (fGlyphs.HasLine()) {
    if (const PLString* const own = fGlyphs.Line().RunAt(fRuns.location).attributes.language) language = own;
  }
  const auto resolve = [&] {
    return TVXTMorphChain(chain, fFont, fHasCombiningMarks)
        .ResolveFlags(chain.defaultFlags, fFont.GetFeatureSettings(), language);
  };
  // The kept flags are told apart by combining marks alone, so they can serve only the first
  // chain, and only text that names no language. A language found on the run above also leads past
  // them.
  if (language || &chain != &fTable->Chains().front()) return resolve();
  return fFont.GetEngineData().chainFlags[fHasCombiningMarks].Get(resolve);
}

MorphActionResultCode TVXTMorphTable::RunChain(const MorxChain& chain, const PLString* language,
                                               SyncState& sync) {
  MORPH_PROBE(morph_chain, int(&chain - fTable->Chains().data()), int(fTable->DeclaredChainCount()));
  const uint32_t flags = ResolveFlags(chain, language);
  for (const MorxSubtable& subtable : chain.subtables) {
    MORPH_PROBE(morph_subtable, int(&subtable - chain.subtables.data()), int(chain.nSubtables));
    // One common bit is enough: 0b0110 runs with flags 0b0100, but not with 0b1001.
    if (!(subtable.subFeatureFlags & flags)) {
      MORPH_PROBE(morph_subtable_skipped);
    } else if (const MorphActionResultCode result = RunSubtable(subtable, fRuns, sync); IsFailure(result)) {
      return result;
    }
  }
  return MorphActionResultCode::Done;
}

// Each run has flags of its own. A subtable goes on from one run into the next as long as they agree about
// it, but optional ligatures are never formed across runs.
MorphActionResultCode TVXTMorphTable::RunChainWithMultipleFeatureSettings(const MorxChain& chain,
                                                                          SyncState& sync) {
  const TVXTMorphChain features(chain, fFont, fHasCombiningMarks);
  const uint32_t optionalLigatures = features.FlagsForOptionalLigatures();
  // Entry k belongs to run fRuns.location + k, which is why the location is added again below.
  TInlineVector<uint32_t, 30> flags;
  for (PLIndex i = fRuns.location; i < fRuns.end(); ++i) {
    const TRun& run = fGlyphs.Line().RunAt(i);
    flags.push_back(
        features.ResolveFlags(chain.defaultFlags, run.Font().GetFeatureSettings(), run.attributes.language));
  }

  MorphActionResultCode result = MorphActionResultCode::Done;
  for (const MorxSubtable& subtable : chain.subtables) {
    const uint32_t own = subtable.subFeatureFlags;
    // With own = 4 and run flags 4, 6, 1, the first two agree on that bit and share a pass, then
    // the third is skipped. Here end++ makes the run behind the last pass the new first, and
    // leaves end one beyond it.
    for (size_t first = 0, end = 1; first < flags.size(); first = end++) {
      MORPH_PROBE(morph_subtable, int(&subtable - chain.subtables.data()), int(chain.nSubtables));
      if (!(flags[first] & own)) {
        MORPH_PROBE(morph_subtable_skipped);
        continue;
      }
      while (!(own & optionalLigatures) && end < flags.size() && !((flags[first] ^ flags[end]) & own)) ++end;
      result = RunSubtable(subtable, {fRuns.location + PLIndex(first), PLIndex(end - first)}, sync);
      if (IsFailure(result)) break;
    }
    if (result == MorphActionResultCode::Stopped) break;
  }
  // The passes narrowed the view to their own runs; this gives it back the whole group, also after
  // a stop.
  ViewRuns(fRuns);
  // Here an invalid subtable is only passed over.
  return result == MorphActionResultCode::Stopped ? result : MorphActionResultCode::Done;
}

MorphActionResultCode TVXTMorphTable::RunSubtable(const MorxSubtable& subtable, PLRange runs,
                                                  SyncState& sync) {
  MORPH_PROBE(morph_subtable_process, int(subtable.GetType()) & 0xF);
  // Tested before the view changes, so a subtable that doesn't apply leaves it as it was.
  if (!subtable.AppliesTo(fIsVertical) ||
      (subtable.glyphBitmap && !fGlyphs.CoveredByBitmap(subtable.glyphBitmap, runs)))
    return MorphActionResultCode::Done;
  ViewRuns(runs);
  const PLIndex length = fGlyphs.length();
  TVXTMorphSubtable pass(subtable, fGlyphs, fBudget);
  const MorphActionResultCode result = pass.Process();
  // Growth is paid from what all subtables share: going from 10 glyphs to 13 takes 3. Both lengths
  // must be of the same view, so the first is read after ViewRuns.
  fBudget.glyphs -= fGlyphs.length() - length;
  if (!pass.HasChangedGlyphs()) return result;
  sync.changed = true;
  if (!IsFailure(result)) MORPH_PROBE(morph_subtable_process_result, GlyphNames(fGlyphs).c_str());
  return result;
}
