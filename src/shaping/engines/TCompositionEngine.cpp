#include "shaping/engines/TCompositionEngine.h"

// Not built yet: spacing.
bool TCompositionEngine::AdjustSpacing(TLine&, const TCharStream&) { return false; }
