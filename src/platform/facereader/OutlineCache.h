// The outlines of a face that were asked for last. To load one takes longer than to draw it.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <vector>

class OutlineCache {
 public:
  // In font units, until the next call. Null for a glyph without contours.
  FT_Outline* get(FT_Face face, unsigned glyph);

 private:
  struct Entry {
    unsigned glyph = ~0u;
    std::vector<FT_Vector> points;
    std::vector<std::remove_pointer_t<decltype(FT_Outline::tags)>> tags;
    std::vector<std::remove_pointer_t<decltype(FT_Outline::contours)>> contours;
    FT_Outline outline{};

    void load(FT_Face face);
  };
  std::vector<Entry> fEntries;  // a glyph has its place by its last bits
};
