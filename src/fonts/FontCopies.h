// Copies of a font with one attribute or feature setting more.
#pragma once

#include "fonts/TFont.h"

TPLRef<QLFont> CreateCopyOfFontWith(const QLFont* font, const PLString* attribute, PLTypeRef value);
TPLRef<QLFont> CreateCopyOfFontWithFeature(const QLFont* font, uint16_t type, uint16_t selector);
TPLRef<QLFont> CreateCopyOfFontWithPalette(const QLFont* font, PLTypeRef palette);
