// What a text must have for the rules of a contextual lookup. Many rules are about letters with marks, and
// most text has no marks.
#pragma once

#include "shaping/otl/Lookup.h"

namespace OTL {

// Adds glyphs so that each rule of the substitution needs one of them: marks where it needs any, else those
// at which it begins. False when there are too many rules to look at.
bool AddContextGlyphs(const Lookup& lookup, const GDEF& gdef, GlyphBits glyphs);

}  // namespace OTL
