// Finds the glyphs of a font that its substitutions can change.
#pragma once

#include <vector>

#include "fonts/sized/TFont.h"
#include "fonts/tables/GlyphBits.h"

struct FoundShapingGlyphs {
  OTL::AllGlyphBits inDefaultLanguage{}, inAnyLanguage{};
  std::vector<uint32_t> languageSystems;  // ascending, with those that stand in for them
};
FoundShapingGlyphs FindShapingGlyphs(const TFont& font);
