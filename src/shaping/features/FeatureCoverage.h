// The glyph coverage of a feature setting, from OpenType lookups or a morph table.
#pragma once

#include "faces/features/QLFeatureSetting.h"
#include "fonts/TFont.h"
#include "platform/plinth/PLBitVector.h"

// None when the setting means nothing to the font.
TPLRef<PLBitVector> CoverageForFeatureSetting(const TFont& font, const QLFeatureSetting* setting);
