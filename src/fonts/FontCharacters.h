// Maps UTF-32 characters to glyphs, for callers that hold single characters and no text.
#pragma once

#include "fonts/TFont.h"

// One glyph a character; returns how many are mapped.
long GetGlyphsForLongCharacters(const TFont& font, const char32_t* characters, uint16_t* glyphs, long count);
