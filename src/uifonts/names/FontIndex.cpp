#include "uifonts/names/FontIndex.h"

#include "core/Algorithms.h"
#include "platform/substitutes/SubstitutionTable.h"

double GetWeightForLocalTrait(TLocalTrait trait) { return kQLFontDefaultWeights[trait.weightIndex()]; }

const char* WeightWord(TWeight weight) { return kWeightWords[TLocalTrait{weight}.weightIndex()].data(); }

WeightBracket StandardWeightsAround(double weight) {
  constexpr double kSameWeight = 0.001;
  const auto [lower, upper] = IndexesBracketing(kQLFontDefaultWeights, weight, kSameWeight);
  return {TLocalTrait::WeightAt(lower), TLocalTrait::WeightAt(upper)};
}
