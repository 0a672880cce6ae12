// The interface's fonts for users who find text hard to read.
#pragma once

#include <cstdint>

// A style is the index of one of the nine standard weights, plus 9 for italic.
uint32_t AccessibilityBoldStyleIndex(uint32_t style);
// The index of the standard weight at or below this one.
uint32_t StandardWeightIndex(double weight);
double StandardWeightOfStyleIndex(uint32_t style);  // regular for styles that don't exist

// Whether text styles on the desktop follow the size category: the setting "UseDynamicType".
bool GetAccessibilityHaldenUseDynamicTypeForCurrentApp();
