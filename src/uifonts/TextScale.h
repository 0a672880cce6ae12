// The secondary text scale: the size, weight and baseline offset that make text in another script look as
// large and as heavy as the UI font beside it.
#pragma once

#include <optional>

#include "fonts/TFont.h"

// A new font, an offset from the baseline and the tracking, under the names of the text attributes. Null when
// nothing is known of the two fonts.
TPLRef<PLDictionary> CopySecondaryScaleRecipeInternal(const QLFont* secondary, const QLFont* primary,
                                                      std::optional<double> ratio, bool variableFontsOnly);
void PurgePreviousSecondaryScaleRecipe();

std::optional<double> CustomRatioFromAttributes(const PLDictionary* attributes);
bool TextScaleWeightMatchVariableOnly(const PLDictionary* attributes);
