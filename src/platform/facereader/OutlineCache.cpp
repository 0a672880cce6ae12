/*
 * Keeps unscaled outlines in 256 slots picked by glyph number modulo 256, so glyphs 5 and 261
 * displace each other. A slot is matched by glyph number alone, so one cache serves one face.
 */
#include "platform/facereader/OutlineCache.h"

#include <new>

// Without memory the entry stays empty, for the next attempt.
void OutlineCache::LoadedEntry::load(FT_Face face, unsigned index) {
  static_cast<Entry&>(*this) = {};
  glyph = kNone;
  const FT_Error error = FT_Load_Glyph(face, index, FT_LOAD_NO_SCALE | FT_LOAD_IGNORE_TRANSFORM);
  if (FT_ERROR_BASE(error) == FT_Err_Out_Of_Memory) throw std::bad_alloc();
  if (!error && face->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
    const FT_Outline& loaded = face->glyph->outline;
    points.assign(loaded.points, loaded.points + loaded.n_points);
    tags.assign(loaded.tags, loaded.tags + loaded.n_points);
    contours.assign(loaded.contours, loaded.contours + loaded.n_contours);
    // This brings the counts and flags, but its pointers still lead to FreeType's arrays, which
    // the face's next load overwrites.
    outline = loaded;
    outline.points = points.data();
    outline.tags = tags.data();
    outline.contours = contours.data();
  }
  // Set after other errors too, so get() doesn't retry a glyph that can't be loaded.
  glyph = index;
}

OutlineCache::Entry* OutlineCache::get(FT_Face face, unsigned glyph) {
  constexpr size_t kEntries = 256;
  if (fEntries.empty()) fEntries.resize(kEntries);
  std::unique_ptr<LoadedEntry>& entry = fEntries[glyph % kEntries];
  if (!entry) entry = std::make_unique<LoadedEntry>();
  if (entry->glyph != glyph) entry->load(face, glyph);
  return entry->outline.n_contours > 0 ? entry.get() : nullptr;
}
