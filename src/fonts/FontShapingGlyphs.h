// The glyphs that shaping can change. Text without any of them needs no shaping.
#pragma once

#include <span>

#include "fonts/TFont.h"

struct TFont::ShapingGlyphs {
  // A bit for each glyph: those that change in the font's default language, and then, in as many bytes again,
  // those that change in any language.
  static constexpr size_t kBytesOfSet = 0x10000 / 8;
  TPLRef<PLData> sets;
  // The OpenType language systems that the font knows, ascending. Only fonts of the user interface keep them.
  TPLRef<PLData> languageSystems;

  bool Has(uint16_t glyph, bool anyLanguage) const {
    const std::byte* set = sets->bytes().data() + (anyLanguage ? kBytesOfSet : 0);
    return uint8_t(set[glyph / 8]) >> glyph % 8 & 1;
  }
  std::span<const uint32_t> LanguageSystems() const {
    if (!languageSystems) return {};
    const auto bytes = languageSystems->bytes();
    return {reinterpret_cast<const uint32_t*>(bytes.data()), bytes.size() / sizeof(uint32_t)};
  }
};
