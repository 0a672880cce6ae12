#include "uifonts/TextScale.h"

#include <algorithm>

// Not built yet: the scale data of fonts of the user interface.
const PLArray* GetSecondaryScaleData(const TFont&) { return nullptr; }

// Not built yet: recipes, and the data that they come from.
TPLRef<PLDictionary> CopySecondaryScaleRecipeInternal(const QLFont*, const QLFont*, std::optional<double>,
                                                      bool) {
  return nullptr;
}

std::optional<double> CustomRatioFromAttributes(const PLDictionary* attributes) {
  const auto ratio = PLDoubleOfText(attributes->value(PLSTR("KXTextScaleRatio")));
  return ratio ? std::optional(std::max(*ratio, 0.0)) : std::nullopt;
}

bool TextScaleWeightMatchVariableOnly(const PLDictionary* attributes) {
  PLTypeRef value = attributes->value(PLSTR("KXTextScaleStaticWeightMatching"));
  return value && !PLIsTrue(value);
}
