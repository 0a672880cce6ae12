// The glyphs that a text must have for a ligature or contextual lookup to match, so that the lookup can be
// skipped. Many rules need marks, and most text has none.
#pragma once

#include "shaping/otl/Lookup.h"

namespace OTL {

// Adds glyphs so that each rule of the substitution needs one of them: the last component of a ligature; for
// other rules marks where they need any, else the glyphs at which they begin. False when there are too many
// rules to look at.
bool AddContextGlyphs(const Lookup& lookup, const GDEF& gdef, GlyphBits glyphs);

}  // namespace OTL
