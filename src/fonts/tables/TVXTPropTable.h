// What a font knows of its glyphs beside their shapes, from its 'prop' table.
#pragma once

#include <cstdint>

class TFont;

// Not built yet: the reader of 'prop' tables. Without one no glyph has properties.
class TVXTPropTable {
 public:
  enum Properties : uint16_t { kHangsRight = 0x2000, kHangsLeft = 0x4000 };

  explicit TVXTPropTable(const TFont&) {}

  bool IsPresent() const { return false; }
  uint16_t GetPropertiesForGlyph(uint16_t) const { return 0; }
  bool MirrorGlyph(uint16_t&) const {
    return false;
  }  // puts the mirror image in its place, when there is one
};
