// A survey of a GSUB table: which lookups serve which features, and whether one morph table can do the same.
#pragma once

#include <map>
#include <set>
#include <unordered_map>

#include "conversion/ConversionLimits.h"
#include "platform/plinth/PLString.h"

// What turns a lookup on: the tag of its feature, or for 'locl' that of the language system, 0 for a default
// one.
using FeatureKey = uint32_t;

enum class ScriptDirection : int8_t { RightToLeft = -1, Any = 0, LeftToRight = 1 };

struct OTFeaturesMap {
  std::unordered_map<uint16_t, ScriptDirection> lookupDirections;
  std::map<uint16_t, std::set<FeatureKey>> lookupFeatures;
  std::map<FeatureKey, std::set<uint32_t>> featureScripts;
  // Filled as lookups are converted. The selector of a language is its place here plus one.
  std::vector<TPLRef<PLString>> languageTags;
};

// A morph table knows nothing of scripts, and of language systems only their 'locl'. So this is false for
// scripts that need a shaping engine, required features, feature variations, a feature that differs between
// the languages of a script, and a lookup that runs in both directions.
bool BuildFeaturesMap(TableView gsub, OTFeaturesMap& map, ConversionLimits& limits);
