// The calling thread's settings as the library reads them. Callers change them through QLSettings.h.
#pragma once

#include <quillet/QLSettings.h>

double LineBreakEpsilon();
double PerThreadSize();
double SwapPerThreadSize(double size);
double DefaultLineHeightAdjustment();
QLEmojiPolicy PerThreadEmojiPolicy();
