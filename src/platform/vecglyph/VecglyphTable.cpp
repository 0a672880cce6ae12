#include "platform/vecglyph/VecglyphTable.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <string>

#include "platform/tracery/DRPainting.h"
#include "platform/vecglyph/PaletteVariables.h"

namespace {

struct Unref {
  void operator()(void* object) const { g_object_unref(object); }
};

// Fonts may hold their documents compressed. What is larger than any glyph needs is cut off, and then no
// document.
std::string Uncompressed(std::string_view bytes) {
  constexpr size_t kLargest = 1 << 26;
  if (!bytes.starts_with("\x1F\x8B")) return std::string(bytes);
  const std::unique_ptr<GZlibDecompressor, Unref> decompressor(
      g_zlib_decompressor_new(G_ZLIB_COMPRESSOR_FORMAT_GZIP));
  std::string text;
  GConverterResult result = G_CONVERTER_CONVERTED;
  while (result != G_CONVERTER_FINISHED && text.size() < kLargest) {
    char buffer[16384];
    gsize read = 0, written = 0;
    result = g_converter_convert(G_CONVERTER(decompressor.get()), bytes.data(), bytes.size(), buffer,
                                 sizeof buffer, G_CONVERTER_INPUT_AT_END, &read, &written, nullptr);
    if (result == G_CONVERTER_ERROR) return {};
    bytes.remove_prefix(read);
    text.append(buffer, written);
  }
  return text;
}

}  // namespace

struct VecglyphTable::Document {
  const Entry* entry;
  std::unique_ptr<RsvgHandle, Unref> handle;  // null when it can't be read
};

VecglyphTable::VecglyphTable(TPLRef<const PLData> table, TPLRef<const PLArray> colors, uint32_t unitsPerEm,
                             double pointSize)
    : fData(std::move(table)), fColors(std::move(colors)), fUnitsPerEm(unitsPerEm), fPointSize(pointSize) {
  constexpr size_t kListOffsetAt = 2, kListHeader = 2;
  const TableView view(fData);
  fList = view.from(view.u32(kListOffsetAt));
  fEntries = fList.array<Entry>(kListHeader, fList.u16(0));
}

VecglyphTable::~VecglyphTable() = default;

const VecglyphTable::Entry* VecglyphTable::entryForGlyph(uint16_t glyph) const {
  const auto entry = std::lower_bound(fEntries.begin(), fEntries.end(), glyph,
                                      [](const Entry& e, uint16_t wanted) { return e.lastGlyph < wanted; });
  return entry != fEntries.end() && entry->firstGlyph <= glyph ? entry : nullptr;
}

std::unique_ptr<VecglyphRecording> VecglyphTable::createRecording(uint16_t glyph) const {
  const Entry* const entry = entryForGlyph(glyph);
  if (!entry) return nullptr;
  const std::lock_guard lock(fLock);
  if (!fLastDocument || fLastDocument->entry != entry) {
    const auto bytes = fList.part(entry->offset, entry->length).bytes();
    const std::string text = WithPaletteColors(
        Uncompressed({reinterpret_cast<const char*>(bytes.data()), bytes.size()}), *fColors);
    // Without a place of its own, the document can refer to no file.
    RsvgHandle* const handle =
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), nullptr);
    fLastDocument.reset(new Document{entry, std::unique_ptr<RsvgHandle, Unref>(handle)});
  }
  RsvgHandle* const handle = fLastDocument->handle.get();
  const std::string name = "#glyph" + std::to_string(glyph);
  if (!handle || !rsvg_handle_has_sub(handle, name.c_str())) return nullptr;

  CairoSurface drawing(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr));
  const CairoContext cr(cairo_create(drawing.get()));
  const RsvgRectangle em{0, 0, double(fUnitsPerEm), double(fUnitsPerEm)};
  if (!rsvg_handle_render_layer(handle, cr.get(), name.c_str(), &em, nullptr)) return nullptr;
  if (cairo_status(cr.get()) != CAIRO_STATUS_SUCCESS) return nullptr;
  return std::make_unique<VecglyphRecording>(std::move(drawing), fPointSize / fUnitsPerEm);
}

void VecglyphTable::forEachGlyphRange(const std::function<void(uint16_t first, uint16_t last)>& visit) const {
  for (const Entry& entry : fEntries) visit(entry.firstGlyph, entry.lastGlyph);
}

// --- Recordings

DRRect VecglyphRecording::bounds() const {
  double x, y, width, height;
  cairo_recording_surface_ink_extents(fDrawing.get(), &x, &y, &width, &height);
  return {{x * fScale, -(y + height) * fScale}, {width * fScale, height * fScale}};
}

void VecglyphRecording::play(DRContext* context) const {
  const DRAffineTransform matrix = DRAffineTransformScale(context->toPixels(), fScale, -fScale);
  if (!DRIsUsable(matrix)) return;
  DRPainting cr(*context);
  if (!cr) return;
  double x, y, width, height;
  cairo_recording_surface_ink_extents(fDrawing.get(), &x, &y, &width, &height);
  const cairo_matrix_t drawn = DRCairoMatrix(matrix);
  cairo_save(cr);
  cairo_set_matrix(cr, &drawn);
  cairo_rectangle(cr, x, y, width, height);
  cairo_clip(cr);
  cairo_set_source_surface(cr, fDrawing.get(), 0, 0);
  cairo_paint_with_alpha(cr, context->state.alpha);
  cairo_restore(cr);
}
