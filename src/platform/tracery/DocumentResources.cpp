#include "platform/tracery/DocumentResources.h"

#include <algorithm>
#include <cstring>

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

static bool HaveSameBytes(std::span<const std::byte> a, std::span<const std::byte> b) {
  return a.size() == b.size() && (a.data() == b.data() || std::memcmp(a.data(), b.data(), a.size()) == 0);
}

static bool DrawAlike(const FRFont& a, const FRFont& b) {
  return a.faceIndex == b.faceIndex && a.coordinates == b.coordinates &&
         HaveSameBytes(a.file->bytes.bytes(), b.file->bytes.bytes());
}

DocumentFont& DocumentResources::fontOf(const DRFont& font) {
  DocumentFont*& known = fFontsByToken[font.token];
  if (known) return *known;
  const auto same = std::ranges::find_if(
      fFonts, [&](const auto& other) { return DrawAlike(*font.parserFont, *other.font->parserFont); });
  known = same != fFonts.end() ? &*same : &fFonts.emplace_back(font);
  return *known;
}

cairo_font_face_t* DocumentFont::faceFor(std::span<const cairo_glyph_t> glyphs) {
  if (cairo_font_face_t* const face = font->embedded().faceFor(glyphs)) return face;
  if (!fOutlines) fOutlines = MakeOutlineFont(*font);
  return fOutlines.get();
}

cairo_font_face_t* DocumentFont::unseenFace() {
  if (!fUnseen) fUnseen = MakeUnseenFont(*font);
  return fUnseen.get();
}
