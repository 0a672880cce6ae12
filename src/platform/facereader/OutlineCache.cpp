#include "platform/facereader/OutlineCache.h"

void OutlineCache::LoadedEntry::load(FT_Face face) {
  static_cast<Entry&>(*this) = {};
  if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_IGNORE_TRANSFORM)) return;
  if (face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return;
  outline = face->glyph->outline;
  points.assign(outline.points, outline.points + outline.n_points);
  tags.assign(outline.tags, outline.tags + outline.n_points);
  contours.assign(outline.contours, outline.contours + outline.n_contours);
  outline.points = points.data();
  outline.tags = tags.data();
  outline.contours = contours.data();
}

OutlineCache::Entry* OutlineCache::get(FT_Face face, unsigned glyph) {
  constexpr size_t kEntries = 256;
  if (fEntries.empty()) fEntries.resize(kEntries);
  std::unique_ptr<LoadedEntry>& entry = fEntries[glyph % kEntries];
  if (!entry) entry = std::make_unique<LoadedEntry>();
  if (entry->glyph != glyph) {
    entry->glyph = glyph;
    entry->load(face);
  }
  return entry->outline.n_contours > 0 ? entry.get() : nullptr;
}
