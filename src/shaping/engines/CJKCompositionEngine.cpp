#include "shaping/engines/CJKCompositionEngine.h"

// Not built yet: the rules of composition. As long as they are missing no text has them.
bool CJKCompositionEngine::IsEnabled() { return false; }
bool CJKCompositionEngine::IsEnabled(QLCompositionLanguage, const TAttributes&) { return false; }
