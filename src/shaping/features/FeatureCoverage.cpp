#include "shaping/features/FeatureCoverage.h"

// Not built yet: no feature changes anything.
std::vector<bool> CoverageForFeatureSetting(const TFont& font, const QLFeatureSetting*) {
  return std::vector<bool>(size_t(font.GetGlyphCount()));
}
