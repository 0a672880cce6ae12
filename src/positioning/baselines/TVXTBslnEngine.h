// Baselines as the font's 'bsln' table has them.
#pragma once

#include "faces/tables/BslnTable.h"
#include "positioning/baselines/TBaselineEngineImplementation.h"

class TVXTBslnEngine final : public TBaselineEngineImplementation {
 public:
  explicit TVXTBslnEngine(TBaselineScriptRunInfo& info);

  bool CanProcess() const override { return fIsUsable; }
  bool AlignBaselinesForRuns() override;  // a usable table has the last word, also when nothing moves

  // Adds to what is known already, and synthesizes the rest. Nothing for a vertical font.
  static void GetBaselineInfo(const BslnTable& table, const TFont& font, TBaselineInfo& info);

 private:
  void ProcessBSLNFormatsWithMap(BaselineClass otherwise);

  TPLRef<const PLData> fData;
  BslnTable fTable;
  bool fIsUsable = false;
};
