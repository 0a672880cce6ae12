#include "platform/vecglyph/VecglyphTable.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "platform/system/OptionalLibrary.h"
#include "platform/tracery/DRPainting.h"
#include "platform/vecglyph/DocumentElements.h"
#include "platform/vecglyph/PaletteVariables.h"

namespace {

// It brings some twenty libraries along, so only programs that draw an SVG glyph load it.
struct Rsvg : OptionalLibrary {
  Rsvg() : OptionalLibrary({"librsvg-2.so.2"}) {}

  OPTIONAL_FUNCTION(rsvg_handle_new_from_data);
  OPTIONAL_FUNCTION(rsvg_handle_has_sub);
  OPTIONAL_FUNCTION(rsvg_handle_get_geometry_for_layer);
  OPTIONAL_FUNCTION(rsvg_handle_render_layer);
  OPTIONAL_FUNCTION(g_zlib_decompressor_new);
  OPTIONAL_FUNCTION(g_converter_convert);
  OPTIONAL_FUNCTION(g_object_unref);
};

const Rsvg& GetRsvg() {
  static const Rsvg library;
  return library;
}

struct Unref {
  void operator()(void* object) const { GetRsvg().g_object_unref(object); }
};

// A glyph is rarely more than some hundred elements, but emoji fonts put thousands of glyphs into one
// document, to share their paths.
constexpr size_t kLargestGlyph = 2 << 20, kMostTags = 20'000, kLargestDocument = 32 << 20;
size_t LargestDocument(size_t glyphs) {
  return std::min(kLargestGlyph + glyphs * (32 << 10), kLargestDocument);
}

// Fonts may hold their documents gzipped. Empty when it is damaged or too large.
std::string Uncompressed(std::string_view bytes, size_t largest) {
  if (!bytes.starts_with("\x1F\x8B")) return std::string(bytes.size() <= largest ? bytes : "");
  constexpr size_t kHighestRatio = 50;  // real documents shrink to a fifth or a tenth
  largest = std::min(largest, (64 << 10) + kHighestRatio * bytes.size());
  const std::unique_ptr<GZlibDecompressor, Unref> decompressor(
      GetRsvg().g_zlib_decompressor_new(G_ZLIB_COMPRESSOR_FORMAT_GZIP));
  std::string text;
  GConverterResult result = G_CONVERTER_CONVERTED;
  while (result != G_CONVERTER_FINISHED) {
    char buffer[16384];
    gsize read = 0, written = 0;
    result = GetRsvg().g_converter_convert(reinterpret_cast<GConverter*>(decompressor.get()), bytes.data(),
                                           bytes.size(), buffer, sizeof buffer, G_CONVERTER_INPUT_AT_END,
                                           &read, &written, nullptr);
    if (result == G_CONVERTER_ERROR || text.size() + written > largest) return {};
    bytes.remove_prefix(read);
    text.append(buffer, written);
  }
  return text;
}

// The library cuts off what is translucent where the page of a document ends, and glyphs stand above the
// upper edge of the em. So a document that says nothing of its page gets one with room around the em.
DRRect MakeRoom(std::string& document, double em) {
  const size_t root = document.find("<svg"), end = document.find('>', root);
  if (end == document.npos || document.substr(root, end - root).find("viewBox") != document.npos)
    return {{0, 0}, {em, em}};
  const DRRect page{{-em, -2 * em}, {3 * em, 3 * em}};
  char box[80];
  std::snprintf(box, sizeof box, " viewBox=\"%.0f %.0f %.0f %.0f\"", page.origin.x, page.origin.y,
                page.size.width, page.size.height);
  document.insert(root + 4, box);
  return page;
}

}  // namespace

struct VecglyphDocument {
  std::unique_ptr<RsvgHandle, Unref> handle;  // null when it can't be read
  DRPoint corner;                             // of the page, in font units, y down
  RsvgRectangle page;                         // from its corner: the library measures no other rightly
  double em;
  std::mutex lock;  // the library reads and draws a document in one thread at a time
};

VecglyphTable::VecglyphTable(TPLRef<const PLData> table, TPLRef<const PLArray> colors, uint32_t unitsPerEm,
                             double pointSize)
    : fData(std::move(table)), fColors(std::move(colors)), fUnitsPerEm(unitsPerEm), fPointSize(pointSize) {
  constexpr size_t kListOffsetAt = 2, kListHeader = 2;
  const TableView view(fData);
  fList = view.from(view.u32(kListOffsetAt));
  fEntries = fList.array<Entry>(kListHeader, fList.u16(0));
}

const VecglyphTable::Entry* VecglyphTable::entryForGlyph(uint16_t glyph) const {
  const auto entry = std::lower_bound(fEntries.begin(), fEntries.end(), glyph,
                                      [](const Entry& e, uint16_t wanted) { return e.lastGlyph < wanted; });
  return entry != fEntries.end() && entry->firstGlyph <= glyph ? entry : nullptr;
}

// Entries may share a document.
const DocumentElements& VecglyphTable::elementsAt(const Entry& entry) const {
  const uint32_t offset = entry.offset;
  const auto known = std::ranges::find(fKeptElements, offset, &KeptElements::offset);
  if (known != fKeptElements.end()) return *known->elements;
  size_t glyphs = 0;
  for (const Entry& other : fEntries) {
    if (other.offset == offset && other.lastGlyph >= other.firstGlyph)
      glyphs += other.lastGlyph - other.firstGlyph + 1;
  }
  const auto bytes = fList.part(offset, entry.length).bytes();
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  if (fKeptElements.size() == kMostKept) fKeptElements.erase(fKeptElements.begin());
  fKeptElements.push_back(
      {offset, std::make_shared<const DocumentElements>(Uncompressed(text, LargestDocument(glyphs)))});
  return *fKeptElements.back().elements;
}

std::shared_ptr<VecglyphDocument> VecglyphTable::documentOf(uint16_t glyph, const Entry& entry) const {
  const std::lock_guard lock(fLock);
  KeptDocument& kept = fKeptDocuments[glyph % fKeptDocuments.size()];
  if (kept.document && kept.glyph == glyph) return kept.document;
  std::string text = WithPaletteColors(
      elementsAt(entry).documentWith("glyph" + std::to_string(glyph), kLargestGlyph), *fColors);
  const auto document = std::make_shared<VecglyphDocument>();
  const DRRect page = MakeRoom(text, fUnitsPerEm);
  document->em = fUnitsPerEm;
  document->corner = page.origin;
  document->page = {0, 0, page.size.width, page.size.height};
  // Without a place of its own, the document can refer to no file.
  if (size_t(std::ranges::count(text, '<')) <= kMostTags)
    document->handle.reset(GetRsvg().rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()),
                                                               text.size(), nullptr));
  kept = {glyph, document};
  return document;
}

std::unique_ptr<VecglyphRecording> VecglyphTable::createRecording(uint16_t glyph) const {
  const Entry* const entry = entryForGlyph(glyph);
  return entry && GetRsvg()
             ? VecglyphRecording::Make(documentOf(glyph, *entry), glyph, fPointSize / fUnitsPerEm)
             : nullptr;
}

void VecglyphTable::forEachGlyphRange(const std::function<void(uint16_t first, uint16_t last)>& visit) const {
  for (const Entry& entry : fEntries) visit(entry.firstGlyph, entry.lastGlyph);
}

// --- Recordings

std::unique_ptr<VecglyphRecording> VecglyphRecording::Make(std::shared_ptr<VecglyphDocument> document,
                                                           uint16_t glyph, double scale) {
  const std::lock_guard lock(document->lock);
  RsvgHandle* const handle = document->handle.get();
  auto recording = std::make_unique<VecglyphRecording>();
  recording->fName = "#glyph" + std::to_string(glyph);
  const char* const name = recording->fName.c_str();
  RsvgRectangle ink;
  if (!handle || !GetRsvg().rsvg_handle_has_sub(handle, name) ||
      !GetRsvg().rsvg_handle_get_geometry_for_layer(handle, name, &document->page, &ink, nullptr, nullptr))
    return nullptr;
  recording->fScale = scale;
  recording->fInk = {{ink.x, ink.y}, {ink.width, ink.height}};
  recording->fDocument = std::move(document);
  return recording;
}

DRRect VecglyphRecording::bounds() const {
  const auto [x, y] = fDocument->corner;
  return DRRectApplyAffineTransform(DRRectOffset(fInk, x, y), {fScale, 0, 0, -fScale, 0, 0});
}

// Far beyond these sizes of the em, in pixels, cairo fails and then draws nothing more.
static bool HasSoundSize(const DRAffineTransform& m, double em) {
  constexpr double kSmallest = 0.125, kLargest = 1 << 15;
  const double area = std::abs(m.a * m.d - m.b * m.c);
  const double longest = std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
  return em * longest < kLargest && em * area > kSmallest * longest;
}

// With its origin at that of the context.
void VecglyphRecording::drawPage(cairo_t* cr) const {
  const std::lock_guard lock(fDocument->lock);
  GetRsvg().rsvg_handle_render_layer(fDocument->handle.get(), cr, fName.c_str(), &fDocument->page, nullptr);
}

// The library loses translucent parts and leaves its states behind where the page is turned or mirrored. So
// that is drawn upright, into a picture of its own.
void VecglyphRecording::drawTurnedPage(const DRPainting& cr, const DRAffineTransform& toPixels) const {
  constexpr double kMargin = 2, kLargest = 4096;  // pixels
  const auto& [corner, size] = fInk;
  const double scale = std::min(DRScaleOf(toPixels), kLargest / std::max(size.width, size.height));
  const cairo_rectangle_t extents{0, 0, std::ceil(size.width * scale) + 2 * kMargin,
                                  std::ceil(size.height * scale) + 2 * kMargin};
  const CairoSurface picture(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &extents));
  const CairoContext upright(cairo_create(picture.get()));
  cairo_translate(upright.get(), kMargin - corner.x * scale, kMargin - corner.y * scale);
  cairo_scale(upright.get(), scale, scale);
  drawPage(upright.get());
  if (cairo_status(upright.get()) != CAIRO_STATUS_SUCCESS) return;
  cr->setMatrix(DRAffineTransformScale(toPixels, 1 / scale, 1 / scale));
  cairo_set_source_surface(cr, picture.get(), corner.x * scale - kMargin, corner.y * scale - kMargin);
  cairo_paint(cr);
}

void VecglyphRecording::play(DRContext* context) const {
  const DRAffineTransform matrix = DRAffineTransformTranslate(
      DRAffineTransformScale(context->toPixels(), fScale, -fScale), fDocument->corner.x, fDocument->corner.y);
  const DRContext::State& state = context->state;
  if (!DRIsUsable(matrix) || !HasSoundSize(matrix, fDocument->em) || state.alpha == 0) return;
  const bool isLayer = state.alpha < 1;
  if (isLayer) context->beginLayer();
  if (const DRPainting cr(*context); cr) {
    cairo_save(cr);
    if (matrix.a > 0 && matrix.d > 0 && matrix.b == 0 && matrix.c == 0) {
      cr->setMatrix(matrix);
      drawPage(cr);
    } else {
      drawTurnedPage(cr, matrix);
    }
    cairo_restore(cr);
  }
  if (isLayer) context->endLayer();
}
