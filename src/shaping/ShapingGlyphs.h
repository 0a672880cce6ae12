// Finds the glyphs of a font that shaping can change, by 'GSUB' or by its morph table.
#pragma once

#include <vector>

#include "faces/tables/GlyphBits.h"
#include "fonts/TFont.h"

struct FoundShapingGlyphs {
  OTL::AllGlyphBits inDefaultLanguage{}, inAnyLanguage{};
  std::vector<uint32_t> languageSystems;  // ascending, with their fallbacks
};
FoundShapingGlyphs FindShapingGlyphs(const TFont& font);
