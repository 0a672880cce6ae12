#include "shaping/engines/CJKCompositionRules.h"

// Not built yet: the classes of punctuation. As long as they are missing, none stands at an edge.
bool CJKCompositionRules::ShouldGlyphImageLeftFlush(QLCompositionLanguage, char32_t, bool*) { return false; }
bool CJKCompositionRules::ShouldGlyphImageRightFlush(QLCompositionLanguage, char32_t, bool*) { return false; }
