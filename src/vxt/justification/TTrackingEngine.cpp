#include "vxt/justification/TTrackingEngine.h"

#include <algorithm>

#include "fonts/face/TBaseFont.h"
#include "vxt/justification/TArabicJustEngine.h"
#include "vxt/justification/TClusterWalk.h"
#include "vxt/justification/TJustEngine.h"

bool TTrackingEngine::TrackRuns(TLine& line, const TCharStream& text, PLRange runs, double amount) {
  if (amount == 0) return false;
  bool changed = false;
  for (PLIndex index = runs.end(); --index >= runs.location;) {
    TRun& run = line.RunAt(index);
    if (run.attributes.Has(TAttributes::kHasRunDelegate)) continue;
    const TBaseFont* const face = run.Font().GetBaseFont();
    if ((run.shapingBits & TRun::kHasCombiningMarks) || (face && face->HasTable(Tag("just"))) ||
        TArabicJustEngine::IsArabic(line, text, run) ||
        TClusterWalk::FindCutClusters(line, text, index).right) {
      changed |= TJustEngine::ApplyTrackingToRun(line, text, index, amount);
    } else {
      TSimpleTracking::TrackRun(run, amount);
      changed = true;
    }
  }
  return changed;
}

void TSimpleTracking::TrackRun(TRun& run, double amount) {
  TStorageRange& glyphs = run.storageRange;
  for (PLIndex i = 0; i < glyphs.Length(); ++i) {
    if (glyphs.IsDeleted(i)) continue;
    const DRSize advance = glyphs.AdvanceAt(i);
    glyphs.SetAdvance(i, {std::max(0.0, advance.width + amount), advance.height});
  }
}
