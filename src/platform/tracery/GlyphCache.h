// Glyphs as they were filled or stroked, at quarter-pixel positions. Each thread has its own, so none waits.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/tracery/DRFont.h"

struct PixelBox;

class GlyphCache {
 public:
  static constexpr int kSubpixels = 4;
  // Rows are padded with zeros to a multiple of this, so that they can be added a block at a time.
  static constexpr int kBlock = 16;

  // A font under a matrix from font units to pixels, without translation.
  struct Strike {
    uint64_t font;  // its token
    DRAffineTransform shape;
    double pen;  // the width of the strokes in pixels; 0 for glyphs that are filled
    friend bool operator==(const Strike&, const Strike&) = default;
  };
  struct Mask {
    int16_t left, top;  // from the pixel that holds the glyph's origin
    uint16_t width, height;
    uint32_t offset;  // into pixels()

    int rowBytes() const { return (width + kBlock - 1) / kBlock * kBlock; }
  };

  static GlyphCache& OfThread();
  // Whether glyphs of this size are worth keeping.
  static bool Takes(const DRFont& font, const DRAffineTransform& toPixels, double pen);

  // Begins a run of glyphs, and is the only call that discards masks.
  void select(const DRFont& font, const DRAffineTransform& toPixels, double pen);
  // The fractions are in quarters. Null for a glyph that is too large to keep, and when the cache is full.
  const Mask* find(uint16_t glyph, int fractionX, int fractionY) {
    const uint32_t key = fStrike << 20 | uint32_t(glyph) << 4 | uint32_t(fractionY * kSubpixels + fractionX);
    Slot& slot = slotOf(key);
    return slot.key == key ? &slot.mask : add(slot, key, glyph, fractionX, fractionY);
  }
  const uint8_t* pixels() const { return fPixels.data(); }  // until the next find()
  // Whether glyphs found no room that they get when their run is begun again.
  bool makesRoomNextTime() const;

 private:
  static constexpr uint32_t kFree = 0;
  struct Slot {
    uint32_t key = kFree;  // strike, glyph and fractions
    Mask mask;
  };

  // That of the key, or the free one for it.
  Slot& slotOf(uint32_t key) {
    Slot* slot = &fSlots[uint64_t(key * 0x9E3779B1u) * fSlots.size() >> 32];
    while (slot->key != key && slot->key != kFree) slot = slot == &fSlots.back() ? fSlots.data() : slot + 1;
    return *slot;
  }
  void addSlots();
  bool isFull() const;
  const Mask* add(Slot& slot, uint32_t key, uint16_t glyph, int fractionX, int fractionY);
  // Room for the glyph's pixels, which are 0. Null when it is too large.
  const Mask* addRoom(Slot& slot, uint32_t key, const PixelBox& box);

  std::vector<Slot> fSlots;  // open addressing
  size_t fUsedSlots = 0;
  std::vector<uint8_t> fPixels;
  std::vector<Strike> fStrikes;
  uint32_t fStrike = 0;    // the selected one, counted from 1
  bool fWasEmpty = false;  // when the run began
  const DRFont* fFont = nullptr;
};
