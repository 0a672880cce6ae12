// The interface's fonts for users who find text hard to read.
#pragma once

#include "discovery/names/FontIndex.h"

TWeight AccessibilityBoldWeight(TWeight weight);  // what the weight becomes in bold text

// Whether text styles on the desktop follow the size category: the setting "UseDynamicType".
bool GetAccessibilityHaldenUseDynamicTypeForCurrentApp();
