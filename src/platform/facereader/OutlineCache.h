// A cache of a face's recent glyph outlines. To load one takes longer than to draw it.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include <tracery/DRGeometry.h>

#include <memory>
#include <optional>
#include <vector>

class OutlineCache {
 public:
  struct Entry {
    FT_Outline outline{};          // in font units
    std::optional<DRRect> bounds;  // for whoever measures it to keep
  };
  // Until the next call. Null for a glyph without contours.
  Entry* get(FT_Face face, unsigned glyph);

 private:
  static constexpr unsigned kNone = ~0u;
  struct LoadedEntry : Entry {
    unsigned glyph = kNone;
    std::vector<FT_Vector> points;
    std::vector<std::remove_pointer_t<decltype(FT_Outline::tags)>> tags;
    std::vector<std::remove_pointer_t<decltype(FT_Outline::contours)>> contours;

    void load(FT_Face face, unsigned index);
  };
  std::vector<std::unique_ptr<LoadedEntry>> fEntries;  // a glyph has its place by its last bits
};
