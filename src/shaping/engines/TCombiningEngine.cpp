#include "shaping/engines/TCombiningEngine.h"

// Not built yet: all marks stay as they are, for positioning.
TCombiningEngine::Result TCombiningEngine::ResolveCombiningMarks(uint32_t) { return {}; }
