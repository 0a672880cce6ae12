// Outsets: the room that glyphs of tall scripts need outside a font's own metrics.
#pragma once

#include <optional>

#include "faces/TBaseFont.h"

// How far the glyphs may reach beyond the ascent, the descent and the advance, in ems.
struct LanguageAwareOutsets {
  double left, top, right, bottom;
};

// For that language, else the user's. None for a face without traits.
std::optional<LanguageAwareOutsets> GetLanguageAwareOutsets(const TBaseFont& face, const PLString* language);
