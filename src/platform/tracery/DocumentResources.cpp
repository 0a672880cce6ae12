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

// Cairo would load the colour glyphs itself. It may not come to an end with strikes, and FreeType reads
// beyond a damaged 'SVG ' table.
static bool HasArtwork(const FRFont& font) {
  constexpr uint32_t kArtwork[] = {Tag("COLR"), Tag("CBDT"), Tag("sbix"), Tag("SVG ")};
  return std::ranges::any_of(kArtwork, [&](uint32_t tag) { return bool(font.table(tag)); });
}

DocumentResources::Font::Font(const DRFont& font)
    : font(PLShare(&font)),
      check(*font.parserFont),
      isSound(HasArtwork(*font.parserFont) || !check.isSound(0) ? 0 : font.parserFont->face.glyphCount) {}

cairo_font_face_t* DocumentResources::faceOf(const DRFont& font, std::span<const cairo_glyph_t> glyphs) {
  if (!font.parserFont) return nullptr;
  Font& known = fFonts.try_emplace(&font, font).first->second;
  const auto isSound = [&](const cairo_glyph_t& glyph) {
    if (glyph.index >= known.isSound.size()) return false;
    uint8_t& isSound = known.isSound[glyph.index];
    return isSound || (isSound = known.check.isSound(unsigned(glyph.index)));
  };
  if (!known.isSound.empty() && std::ranges::all_of(glyphs, isSound)) return font.embeddedFace();
  if (!known.outlines) known.outlines = MakeOutlineFont(font);
  return known.outlines.get();
}

cairo_font_face_t* DocumentResources::unseenFaceOf(const DRFont& font) {
  Font& known = fFonts.try_emplace(&font, font).first->second;
  if (!known.unseen) known.unseen = MakeUnseenFont(font);
  return known.unseen.get();
}
