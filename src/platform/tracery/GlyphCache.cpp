#include "platform/tracery/GlyphCache.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/plinth/PLPerThread.h"
#include "platform/tracery/DRPainting.h"
#include "platform/tracery/GlyphMask.h"

namespace {

constexpr size_t kMostPixels = 4 << 20;
constexpr size_t kMostStrikes = 256;
// They are doubled when half are used, so that each run of glyphs finds many free.
constexpr size_t kFewestSlots = 1 << 12, kMostSlots = 1 << 15;
constexpr double kLargestEm = 128;   // pixels
constexpr int kLargestMask = 512;    // on a side
constexpr int kFarthestMask = 4096;  // from the origin

PixelBox BoxOfStroke(const DRPath& outline, double pen) {
  const DRRect ink = outline.bounds();
  if (DRRectIsNull(ink)) return {0, 0, 0, 0};
  const double reach = pen / 2;
  return {int(std::floor(ink.origin.x - reach)), int(std::floor(ink.origin.y - reach)),
          int(std::ceil(ink.origin.x + ink.size.width + reach)),
          int(std::ceil(ink.origin.y + ink.size.height + reach))};
}

void Stroke(const DRPath& outline, double pen, const CoverageBuffer& buffer) {
  const CairoSurface surface(cairo_image_surface_create_for_data(
      buffer.pixels, CAIRO_FORMAT_A8, buffer.box.width(), buffer.box.height(), buffer.rowBytes));
  const CairoContext cr(cairo_create(surface.get()));
  DRSetCairoPath(cr.get(), outline, {1, 0, 0, 1, double(-buffer.box.left), double(-buffer.box.top)});
  cairo_set_line_width(cr.get(), pen);
  cairo_set_line_join(cr.get(), CAIRO_LINE_JOIN_ROUND);
  cairo_stroke(cr.get());
}

}  // namespace

GlyphCache& GlyphCache::OfThread() { return PLPerThread<GlyphCache>(); }

bool GlyphCache::Takes(const DRFont& font, const DRAffineTransform& m, double pen) {
  const double largest = kLargestEm / DRFontGetUnitsPerEm(&font);
  return std::abs(m.a) <= largest && std::abs(m.b) <= largest && std::abs(m.c) <= largest &&
         std::abs(m.d) <= largest && pen <= kLargestMask;
}

bool GlyphCache::isFull() const {
  return fPixels.size() >= kMostPixels || fUsedSlots >= fSlots.size() * 3 / 4;
}

bool GlyphCache::makesRoomNextTime() const {
  const bool growsFirst = fUsedSlots >= fSlots.size() / 2 && fSlots.size() < kMostSlots;
  return isFull() && (growsFirst || !fWasEmpty);
}

void GlyphCache::addSlots() {
  const auto old = std::exchange(fSlots, std::vector<Slot>(std::max(fSlots.size() * 2, kFewestSlots)));
  for (const Slot& slot : old)
    if (slot.key != kFree) slotOf(slot.key) = slot;
}

void GlyphCache::select(const DRFont& font, const DRAffineTransform& toPixels, double pen) {
  if (fUsedSlots >= fSlots.size() / 2 && fSlots.size() < kMostSlots) addSlots();
  if (isFull() || fStrikes.size() == kMostStrikes) {
    fSlots.assign(fSlots.size(), {});
    fUsedSlots = 0;
    fPixels.clear();
    fStrikes.clear();
  }
  const Strike strike{font.token, {toPixels.a, toPixels.b, toPixels.c, toPixels.d, 0, 0}, pen};
  const size_t index = size_t(std::ranges::find(fStrikes, strike) - fStrikes.begin());
  if (index == fStrikes.size()) fStrikes.push_back(strike);
  fStrike = uint32_t(index + 1);
  fWasEmpty = fUsedSlots == 0;
  fFont = &font;
}

const GlyphCache::Mask* GlyphCache::add(Slot& slot, uint32_t key, uint16_t glyph, int fractionX,
                                        int fractionY) {
  if (isFull()) return nullptr;
  const Strike& strike = fStrikes[fStrike - 1];
  DRAffineTransform matrix = strike.shape;
  matrix.tx = double(fractionX) / kSubpixels;
  matrix.ty = double(fractionY) / kSubpixels;
  if (strike.pen > 0) {
    DRPath outline;
    DRFontAddGlyphPath(fFont, glyph, matrix, outline);
    const PixelBox box = BoxOfStroke(outline, strike.pen);
    const Mask* const mask = addRoom(slot, key, box);
    if (mask && !box.isEmpty())
      Stroke(outline, strike.pen, {fPixels.data() + mask->offset, mask->rowBytes(), box});
    return mask;
  }
  GlyphOutlines& outline = PLPerThread<GlyphOutlines>();
  outline.clear();
  outline.add(*fFont->parserFont, glyph, matrix);
  if (outline.isTooLarge()) return nullptr;
  const PixelBox box = outline.bounds().isEmpty() ? PixelBox{0, 0, 0, 0} : outline.bounds();
  const Mask* const mask = addRoom(slot, key, box);
  if (mask) outline.addCoverage({fPixels.data() + mask->offset, mask->rowBytes(), box});
  return mask;
}

const GlyphCache::Mask* GlyphCache::addRoom(Slot& slot, uint32_t key, const PixelBox& box) {
  if (std::max(box.width(), box.height()) > kLargestMask ||
      std::max(std::abs(box.left), std::abs(box.top)) > kFarthestMask)
    return nullptr;

  const Mask mask{int16_t(box.left), int16_t(box.top), uint16_t(box.width()), uint16_t(box.height()),
                  uint32_t(fPixels.size())};
  fPixels.resize(fPixels.size() + size_t(mask.rowBytes()) * mask.height);
  ++fUsedSlots;
  slot = {key, mask};
  return &slot.mask;
}
