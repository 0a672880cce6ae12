// Colours that an SVG document takes from the palette of its font.
#pragma once

#include <string>
#include <string_view>

#include "platform/plinth/PLArray.h"

// Puts colours in place of "var(--color1, red)", which the SVG library does not know. A number without a
// colour gets what follows the comma.
std::string WithPaletteColors(std::string_view document, const PLArray& colors);
