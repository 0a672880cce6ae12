// The part of a glyph that should stand inside the margins, from a font's 'opbd' table.
#pragma once

#include <tracery/DRGeometry.h>

#include <optional>

class TFont;

// Not built yet: the reader of 'opbd' tables. Without one every glyph has its default bounds.
class TVXTOpbdTable {
 public:
  explicit TVXTOpbdTable(const TFont&) {}

  std::optional<DRRect> BoundsForGlyph(uint16_t) const { return {}; }
};
