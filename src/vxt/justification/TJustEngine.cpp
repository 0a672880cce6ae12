#include "vxt/justification/TJustEngine.h"

// Not built yet: justification.
TPLRef<QLLine> TJustEngine::CreateJustifiedLine(const TLine&, double, double, uint64_t) { return nullptr; }
