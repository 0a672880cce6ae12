// The size that a text style has for a size category.
#pragma once

#include "platform/plinth/PLString.h"
#include "uifonts/styles/UsageSpecs.h"

QLFontTextStylePlatform TextStylePlatformOf(PLTypeRef number);  // the default one for what is no number

// On the desktop it is the default category, unless the user has turned large text on.
int64_t EffectiveSizeCategory(int64_t index, QLFontTextStylePlatform platform);

// In points, by the hidden name of the style's font; 0 for other names.
double MapTextStyleSizeCategory(const PLString* fontName, int64_t category, QLFontTextStylePlatform platform);
