#include "platform/tracery/GlyphCache.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/plinth/PLPerThread.h"
#include "platform/tracery/GlyphMask.h"

namespace {

constexpr size_t kMostPixels = 4 << 20;
constexpr size_t kMostStrikes = 256;
// They are doubled when half are used, so that each run of glyphs finds many free.
constexpr size_t kFewestSlots = 1 << 12, kMostSlots = 1 << 15;
constexpr double kLargestEm = 128;   // pixels
constexpr int kLargestMask = 512;    // on a side
constexpr int kFarthestMask = 4096;  // from the origin

}  // namespace

GlyphCache& GlyphCache::OfThread() { return PLPerThread<GlyphCache>(); }

bool GlyphCache::Takes(const DRFont& font, const DRAffineTransform& m) {
  const double largest = kLargestEm / DRFontGetUnitsPerEm(&font);
  return std::abs(m.a) <= largest && std::abs(m.b) <= largest && std::abs(m.c) <= largest &&
         std::abs(m.d) <= largest;
}

bool GlyphCache::isFull() const {
  return fPixels.size() >= kMostPixels || fUsedSlots >= fSlots.size() * 3 / 4;
}

void GlyphCache::addSlots() {
  const auto old = std::exchange(fSlots, std::vector<Slot>(std::max(fSlots.size() * 2, kFewestSlots)));
  for (const Slot& slot : old)
    if (slot.key != kFree) slotOf(slot.key) = slot;
}

void GlyphCache::select(const DRFont& font, const DRAffineTransform& toPixels) {
  if (fUsedSlots >= fSlots.size() / 2 && fSlots.size() < kMostSlots) addSlots();
  if (isFull() || fStrikes.size() == kMostStrikes) {
    fSlots.assign(fSlots.size(), {});
    fUsedSlots = 0;
    fPixels.clear();
    fStrikes.clear();
  }
  const Strike strike{font.token, {toPixels.a, toPixels.b, toPixels.c, toPixels.d, 0, 0}};
  const size_t index = size_t(std::ranges::find(fStrikes, strike) - fStrikes.begin());
  if (index == fStrikes.size()) fStrikes.push_back(strike);
  fStrike = uint32_t(index + 1);
  fFont = font.parserFont;
}

const GlyphCache::Mask* GlyphCache::add(Slot& slot, uint32_t key, uint16_t glyph, int fractionX,
                                        int fractionY) {
  if (isFull()) return nullptr;
  const Strike& strike = fStrikes[fStrike - 1];
  GlyphOutlines& outline = PLPerThread<GlyphOutlines>();
  outline.clear();
  DRAffineTransform matrix = strike.shape;
  matrix.tx = double(fractionX) / kSubpixels;
  matrix.ty = double(fractionY) / kSubpixels;
  outline.add(*fFont, glyph, matrix);
  if (outline.isTooLarge()) return nullptr;
  const PixelBox box = outline.bounds().isEmpty() ? PixelBox{0, 0, 0, 0} : outline.bounds();
  if (std::max(box.width(), box.height()) > kLargestMask ||
      std::max(std::abs(box.left), std::abs(box.top)) > kFarthestMask)
    return nullptr;

  const Mask mask{int16_t(box.left), int16_t(box.top), uint16_t(box.width()), uint16_t(box.height()),
                  uint32_t(fPixels.size())};
  fPixels.resize(fPixels.size() + size_t(mask.rowBytes()) * mask.height);
  outline.addCoverage({fPixels.data() + mask.offset, mask.rowBytes(), box});
  ++fUsedSlots;
  slot = {key, mask};
  return &slot.mask;
}
