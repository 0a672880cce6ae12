// Which glyphs a feature can produce.
#pragma once

#include <vector>

#include "fonts/features/QLFeatureSetting.h"
#include "fonts/sized/TFont.h"

std::vector<bool> CoverageForFeatureSetting(const TFont& font, const QLFeatureSetting* setting);
