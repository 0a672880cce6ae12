#include "platform/tracery/DocumentResources.h"

#include <algorithm>

#include "platform/plinth/PLPerThread.h"
#include "platform/tracery/EmbeddedFont.h"

DocumentResources& DocumentResources::Of(cairo_surface_t* document) {
  static constinit cairo_user_data_key_t key{};
  if (void* const known = cairo_surface_get_user_data(document, &key))
    return *static_cast<DocumentResources*>(known);
  auto made = std::make_unique<DocumentResources>();
  const auto destroy = [](void* resources) { delete static_cast<DocumentResources*>(resources); };
  if (cairo_surface_set_user_data(document, &key, made.get(), destroy) == CAIRO_STATUS_SUCCESS)
    return *made.release();
  return PLPerThread<DocumentResources>();  // the surface is in an error state, and takes no drawing
}

cairo_surface_t* DocumentResources::surfaceOf(const DRImage& image) {
  CairoSurface& surface = fImages[&image];
  if (!surface) surface = image.surface();
  return surface.get();
}

cairo_font_face_t* DocumentResources::faceOf(const DRFont& font, std::span<const cairo_glyph_t> glyphs) {
  if (!font.parserFont) return nullptr;
  Font& known = fFonts.try_emplace(&font, font).first->second;
  if (cairo_font_face_t* const face = font.embedded().faceFor(glyphs)) return face;
  if (!known.outlines) known.outlines = MakeOutlineFont(font);
  return known.outlines.get();
}

cairo_font_face_t* DocumentResources::unseenFaceOf(const DRFont& font) {
  Font& known = fFonts.try_emplace(&font, font).first->second;
  if (!known.unseen) known.unseen = MakeUnseenFont(font);
  return known.unseen.get();
}
