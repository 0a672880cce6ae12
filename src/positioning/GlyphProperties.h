// The 'prop' table of a font, for mirroring, hanging punctuation and kerning.
#pragma once

#include "faces/tables/TVXTPropTable.h"
#include "fonts/TFont.h"

// A damaged table is reported, and the face gives it up.
TVXTPropTable ReadGlyphProperties(const TFont& font);
