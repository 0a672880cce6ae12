// Which GSUB lookups go into the morph table, in which order, and which VXT settings turn them on.
#pragma once

#include <optional>

#include "conversion/ArabicJoining.h"
#include "conversion/OTFeaturesMap.h"
#include "faces/features/MasterFeatureMap.h"

// One use of a lookup.
struct LookupInfo {
  static constexpr int kJoining = -1;  // stands for the lookups of 'init', 'medi', 'fina' and 'isol' together

  FeatureKey key;
  PseudoFeature feature;
  int index = kJoining;
  ScriptDirection direction = ScriptDirection::RightToLeft;
  bool isInDefaultScript = false;
};

struct LookupPlan {
  std::vector<LookupInfo> lookups;
  std::optional<ArabicLookups> arabic;
};

inline OTL::LookupTable LookupOfList(const OTL::LookupListTable& list, size_t index) {
  return OTL::LookupTable(index < list.records.size() ? list.table.from(list.records[index]) : TableView());
}

// Uses up the map's lookups and gives it its languages. Features without a VXT equivalent are left out.
// Nothing when a lookup is damaged, or serves a feature of a shaping engine.
std::optional<LookupPlan> PlanLookups(const OTL::LookupListTable& list, OTFeaturesMap& map,
                                      ConversionLimits& limits);
