// Baselines as the font's 'BASE' table has them.
#pragma once

#include "faces/tables/BASE.h"
#include "positioning/baselines/TBaselineEngineImplementation.h"

class TOpenTypeBaselineEngine final : public TBaselineEngineImplementation {
 public:
  explicit TOpenTypeBaselineEngine(TBaselineScriptRunInfo& info);

  bool CanProcess() const override { return fIsUsable; }
  // Some scripts have higher lines than the font has elsewhere. Whether a run was changed.
  bool ApplyScriptSpecificMetrics();

  // Adds to what is known already. False when the table is unusable; the default class, which may be null,
  // is that of the script.
  static bool GetBaselineInfo(const OTL::BASE& base, const TFont& font, uint32_t scriptTag,
                              TBaselineInfo& info, BaselineClass* defaultClass);
  // A single coordinate, in points; none when the script does not have it.
  static std::optional<double> ValueForTag(const OTL::BASE& base, const TFont& font, uint32_t scriptTag,
                                           uint32_t tag);

 private:
  TPLRef<const PLData> fData;
  OTL::BASE fBase;
  bool fIsUsable = false;
};
