/*
 * Converts between the nine standard weights and their numeric trait values by table position: a
 * weight's index is its enum value minus one, so Regular is 3.
 */
#include "discovery/names/FontIndex.h"

#include "core/Algorithms.h"
#include "faces/FontTraits.h"
#include "platform/substitutes/SubstitutionTable.h"

double GetWeightForLocalTrait(TLocalTrait trait) { return kQLFontDefaultWeights[trait.weightIndex()]; }

const char* WeightWord(TWeight weight) { return kWeightWords[TLocalTrait{weight}.weightIndex()].data(); }

WeightBracket StandardWeightsAround(double weight) {
  const auto [lower, upper] = IndexesBracketing(kQLFontDefaultWeights, weight, kSameTrait);
  return {TLocalTrait::WeightAt(lower), TLocalTrait::WeightAt(upper)};
}
