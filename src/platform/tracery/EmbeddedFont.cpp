#include "platform/tracery/EmbeddedFont.h"

#include <cairo-ft.h>
#include <freetype/tttables.h>

#include <algorithm>

#include "platform/facereader/FreeTypeFace.h"
#include "platform/tracery/DRPainting.h"

namespace {
// Only cairo touches this face, since cairo leaves its transform in it.
struct OwnFace {
  explicit OwnFace(const FRFont& font)
      : font(PLShare(&font)), face(font.file->bytes, font.faceIndex, font.coordinates) {}

  TPLRef<FRFont> font;  // keeps the bytes
  FreeTypeFace face;
};

// Cairo would load the colour glyphs itself. It may not come to an end with strikes, and FreeType reads
// beyond a damaged 'SVG ' table.
bool HasArtwork(const FRFont& font) {
  constexpr uint32_t kArtwork[] = {Tag("COLR"), Tag("CBDT"), Tag("sbix"), Tag("SVG ")};
  return std::ranges::any_of(kArtwork, [&](uint32_t tag) { return bool(font.table(tag)); });
}

CairoFontFace MakeEmbeddedFace(const FRFont& font) {
  auto own = std::make_unique<OwnFace>(font);
  const FT_Face face = own->face.permanent();
  if (!face) return nullptr;
  // Cairo finds the character of a glyph by going through all that are mapped, and one group of a 'cmap' in
  // format 13 may have billions. It is given the text anyway.
  constexpr FT_Long kManyToOne = 13;
  if (face->charmap && FT_Get_CMap_Format(face->charmap) == kManyToOne) face->charmap = nullptr;
  CairoFontFace made(cairo_ft_font_face_create_for_ft_face(face, FT_LOAD_NO_HINTING));
  // Cairo may keep the font for later documents, so the face goes when cairo says so.
  static constinit cairo_user_data_key_t key{};
  const auto destroy = [](void* data) { delete static_cast<OwnFace*>(data); };
  if (cairo_font_face_set_user_data(made.get(), &key, own.get(), destroy) != CAIRO_STATUS_SUCCESS)
    return nullptr;
  own.release();
  return made;
}
}  // namespace

EmbeddedFont::EmbeddedFont(const FRFont& font)
    : fCheck(font), fKnownAsSound(HasArtwork(font) || !fCheck.isSound(0) ? 0 : font.face.glyphCount) {
  if (!fKnownAsSound.empty()) fFace = MakeEmbeddedFace(font);
}

bool EmbeddedFont::isSound(unsigned long glyph) const {
  if (glyph >= fKnownAsSound.size()) return false;
  if (fKnownAsSound[glyph].load(std::memory_order_relaxed)) return true;
  const bool isSound = fCheck.isSound(unsigned(glyph));
  fKnownAsSound[glyph].store(isSound, std::memory_order_relaxed);
  return isSound;
}

cairo_font_face_t* EmbeddedFont::faceFor(std::span<const cairo_glyph_t> glyphs) const {
  const auto passes = [this](const cairo_glyph_t& glyph) { return isSound(glyph.index); };
  return fFace && std::ranges::all_of(glyphs, passes) ? fFace.get() : nullptr;
}

const EmbeddedFont& DRFont::embedded() const {
  return *fEmbedded.get([this] { return std::make_unique<const EmbeddedFont>(*parserFont); });
}

// --- Type 3 fonts

namespace {

constexpr unsigned long kGauge = 0xFFFF;  // no font has a glyph with this number

// Cairo drops text without ink.
void DrawSpeck(cairo_t* cr) {
  cairo_rectangle(cr, 0, -0.01, 0.01, 0.01);
  cairo_fill(cr);
}

template <class DrawGlyph>
CairoFontFace MakeDrawnFont(const DRFont& font, DrawGlyph) {
  static constinit cairo_user_data_key_t key{};
  CairoFontFace face(cairo_user_font_face_create());
  const auto release = [](void* data) { PLRelease(static_cast<DRFont*>(data)); };
  if (cairo_font_face_set_user_data(face.get(), &key, const_cast<DRFont*>(&font), release) !=
      CAIRO_STATUS_SUCCESS)
    return nullptr;
  PLRetain(&font);
  cairo_user_font_face_set_render_glyph_func(face.get(), [](cairo_scaled_font_t* sized, unsigned long index,
                                                            cairo_t* cr, cairo_text_extents_t* extents) {
    if (index == kGauge) {
      DrawSpeck(cr);
      extents->x_advance = 0.5;
      return CAIRO_STATUS_SUCCESS;
    }
    const auto& font = *static_cast<const DRFont*>(
        cairo_font_face_get_user_data(cairo_scaled_font_get_font_face(sized), &key));
    const uint16_t glyph = uint16_t(index);
    const DRFloat scale = 1.0 / DRFontGetUnitsPerEm(&font);
    DrawGlyph()(cr, font, glyph, scale);
    FRFontGetGlyphIdealAdvanceWidths(font.parserFont, &glyph, &extents->x_advance, 1);
    extents->x_advance *= scale;
    return CAIRO_STATUS_SUCCESS;
  });
  return face;
}

}  // namespace

CairoFontFace MakeOutlineFont(const DRFont& font) {
  return MakeDrawnFont(font, [](cairo_t* cr, const DRFont& font, uint16_t glyph, DRFloat scale) {
    DRPath outline;
    DRFontAddGlyphPath(&font, glyph, DRAffineTransformIdentity, outline);
    DRSetCairoPath(cr, outline, {scale, 0, 0, -scale, 0, 0});
    cairo_fill(cr);
  });
}

CairoFontFace MakeUnseenFont(const DRFont& font) {
  return MakeDrawnFont(font, [](cairo_t* cr, const DRFont&, uint16_t, DRFloat) { DrawSpeck(cr); });
}

void ShowGauge(cairo_t* cr, cairo_scaled_font_t* font, std::span<const cairo_glyph_t> glyphs) {
  static constinit cairo_user_data_key_t key{};
  if (glyphs.empty() ||
      cairo_font_face_get_type(cairo_scaled_font_get_font_face(font)) != CAIRO_FONT_TYPE_USER ||
      cairo_scaled_font_get_user_data(font, &key))
    return;
  cairo_scaled_font_set_user_data(font, &key, &key, nullptr);
  const cairo_glyph_t gauge{kGauge, glyphs[0].x, glyphs[0].y};
  const cairo_text_cluster_t space{1, 1};
  cairo_show_text_glyphs(cr, " ", 1, &gauge, 1, &space, 1, {});
}

// --- Sizes

SizedFont SizedForGlyphs(cairo_font_face_t* face, const cairo_matrix_t& matrix,
                         std::span<const cairo_glyph_t> glyphs) {
  if (!face) return {};
  cairo_font_options_t* options = cairo_font_options_create();
  cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
  cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
  constexpr cairo_matrix_t kIdentity{1, 0, 0, 1, 0, 0};
  CairoScaledFont font(cairo_scaled_font_create(face, &matrix, &kIdentity, options));
  cairo_font_options_destroy(options);
  const bool hasInk = std::ranges::any_of(glyphs, [&](const cairo_glyph_t& glyph) {
    cairo_text_extents_t extents;
    cairo_scaled_font_glyph_extents(font.get(), &glyph, 1, &extents);
    return extents.width > 0 && extents.height > 0;
  });
  if (cairo_scaled_font_status(font.get()) != CAIRO_STATUS_SUCCESS) return {};
  return {std::move(font), hasInk};
}
