// The glyphs that a text must have for a contextual lookup to match, so that the lookup can be skipped. Many
// rules need marks, and most text has none.
#pragma once

#include "shaping/otl/Lookup.h"

namespace OTL {

// Adds glyphs so that each rule of the substitution needs one of them: marks where it needs any, else those
// at which it begins. False when there are too many rules to look at.
bool AddContextGlyphs(const Lookup& lookup, const GDEF& gdef, GlyphBits glyphs);

}  // namespace OTL
