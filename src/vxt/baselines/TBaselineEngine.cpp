#include "vxt/baselines/TBaselineEngine.h"

// Not built yet: alignment. All runs stand on the same line.
bool TBaselineEngine::AlignBaselines(TLine&, const TCharStream&) { return false; }
