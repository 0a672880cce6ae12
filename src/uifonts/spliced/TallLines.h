// How much higher the lines of the interface are for tall scripts, and what else the user's language asks of
// its fonts.
#pragma once

#include <array>

#include "platform/plinth/PLString.h"

// The part of a font's outsets that tall lines take in: 0 to 1.
double GetLanguageAwareAdjustRatio();

// For a text style with these line heights for the tall-script groups 2, 3 and 4, and that leading at the
// default size category, all in one unit. Above 1 it is a multiple of the line height, else a part of the
// outsets; 0 where lines are high enough as they are. Without a language the user's counts.
double LanguageAwareLineSpacingOverrideRatio(const std::array<double, 3>& tallLineHeights,
                                             double defaultLeading, const PLString* language);

struct LanguageSpecificParameters {
  bool isCJK = false;
  uint32_t leastWeight = 0;  // the index of the lightest standard weight in which its script is legible
};
LanguageSpecificParameters DetermineLanguageSpecificParameters();  // of the user's first language
