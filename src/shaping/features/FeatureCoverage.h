// Which glyphs a feature can change.
#pragma once

#include "fonts/features/QLFeatureSetting.h"
#include "fonts/sized/TFont.h"
#include "platform/plinth/PLBitVector.h"

// None when the setting means nothing to the font.
TPLRef<PLBitVector> CoverageForFeatureSetting(const TFont& font, const QLFeatureSetting* setting);
