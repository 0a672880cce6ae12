// The 'CPAL' table: the palettes of a colour font.
#pragma once

#include "platform/facereader/TableView.h"
#include "platform/tracery/DRColor.h"

class ColorPaletteTable {
 public:
  // What palettes are made for. A palette may suit both.
  enum PaletteTypes : uint32_t { kForLightBackground = 0x1, kForDarkBackground = 0x2 };

  explicit ColorPaletteTable(TPLRef<const PLData> cpal);

  uint16_t PaletteCount() const { return fPaletteCount; }  // 0 for a table that can't be read
  // 0 when there is none.
  uint16_t IndexOfFirstPaletteWithFlags(uint32_t value, uint32_t mask) const;

  class Palette {
   public:
    Palette(const ColorPaletteTable& table, size_t index);  // the first one in place of one that is not there

    size_t EntryCount() const { return fColors.size(); }
    TPLRef<DRColor> ColorForPaletteEntry(size_t entry) const;  // null when there is none

   private:
    struct ColorRecord {
      uint8_t blue, green, red, alpha;
    };
    TPLRef<const PLData> fData;
    Array<ColorRecord> fColors;
  };

 private:
  Array<BE32> PaletteTypeArray() const;

  TPLRef<const PLData> fData;
  uint16_t fPaletteCount = 0;
};
