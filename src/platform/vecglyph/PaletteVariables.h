// The palette variables of SVG glyphs, whose colours come from the font's 'CPAL' table.
#pragma once

#include <string>
#include <string_view>

#include "platform/plinth/PLArray.h"

// Puts colours in place of "var(--color1, red)", which the SVG library does not know. A number without a
// colour gets what follows the comma.
std::string WithPaletteColors(std::string_view document, const PLArray& colors);
