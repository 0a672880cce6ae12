// The alternates that a font's 'GSUB' features can substitute for a glyph.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/plinth/PLObject.h"

class TFont;

// Visits each with the setting of the feature that gives it, which is null for features that no user chooses.
// False when the font's table is damaged.
bool AddVariantsOfGlyph(const TFont& font, uint16_t glyph,
                        const std::function<void(uint16_t variant, const PLObject* setting)>& visit);
