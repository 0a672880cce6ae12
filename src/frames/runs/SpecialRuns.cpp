#include "frames/runs/SpecialRuns.h"

#include "frames/runs/TDelegateRun.h"
#include "frames/runs/TMetricsDelegateRun.h"

TPLRef<QLRun> CreateSpecialRun(const QLRun& object, bool) {
  const TRun& run = object.run();
  const TAttributes& attributes = run.attributes;
  if (attributes.Has(TAttributes::kHasRunDelegate)) return TPLBase_NEW<QLDelegateRun>(run);
  // Not built yet: emoji images.

  if (attributes.Has(TAttributes::kHasMetricsDelegate)) return TPLBase_NEW<QLMetricsDelegateRun>(run);
  return nullptr;
}

// Not built yet: ruby, digits side by side and encapsulated text.
TPLRef<QLRun> CreateTateChuYokoRun(const QLRun&) { return nullptr; }
TPLRef<QLRun> CreateRubyRun(const QLRun&, bool) { return nullptr; }
