// A cache of one font's glyphs and advances for Latin-1 text.
#pragma once

#include <array>
#include <memory>

#include "faces/CharacterProps.h"
#include "platform/plinth/TPublished.h"

class TFont;

class TASCIIDataCache {
 public:
  // U+0020 to U+007F, and then U+00A0 to U+00FF.
  static constexpr size_t kCount = 192;
  static constexpr size_t kNone = SIZE_MAX;
  static constexpr size_t IndexOf(char16_t character) {
    if (character >= 0x20 && character < 0x80) return character - 0x20u;
    return character >= 0xA0 && character < 0x100 ? character - 0x40u : kNone;
  }

  explicit TASCIIDataCache(const TFont& font);

  const std::array<uint16_t, kCount>& Glyphs() const { return fGlyphs; }
  const std::array<double, kCount>& Advances() const { return fAdvances; }

  // The rest is made on first use. The font must still be there.
  using Props = std::array<uint16_t, kCount>;
  const Props& InitProps() const;

  // Tabs and the ends of lines, from U+0009 to U+000D, have no advance.
  struct Control {
    uint16_t glyph;
    uint16_t props;
  };
  using Controls = std::array<Control, 5>;
  const Controls& InitC0Whitespace() const;

 private:
  const TFont& fFont;
  std::array<uint16_t, kCount> fGlyphs;
  std::array<double, kCount> fAdvances{};
  TPublished<std::unique_ptr<Props>> fProps;
  TPublished<std::unique_ptr<Controls>> fControls;
};
