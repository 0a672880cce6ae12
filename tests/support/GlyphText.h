// Text in a font with a glyph for each ASCII letter and figure, so that glyphs can be written as text.
#pragma once

#include "support/TextGlyphs.h"

class GlyphText : public TextGlyphs {
 public:
  GlyphText(const QLFont* font, const std::string& text, bool isRightToLeft = false)
      : TextGlyphs(PLShare(font), std::u16string(text.begin(), text.end()), isRightToLeft ? -1 : 1) {
    view().DetermineCoverage(&fCoverage);
  }

  // In the order of the text, with dots for deleted glyphs.
  std::string text() {
    std::string text;
    for (PLIndex i = 0; i < view().length(); ++i)
      text += view().IsDeleted(i) ? '.' : CharacterOf(view().GetGlyphID(i));
    if (view().Direction() < 0) std::reverse(text.begin(), text.end());
    return text;
  }
  char CharacterOf(uint16_t glyph) {
    for (char16_t character = 1; character < 0x80; ++character) {
      uint16_t found = 0;
      view().BaseFont().GetGlyphsForCharacters(&character, &found, 1);
      if (found == glyph) return char(character);
    }
    return '?';
  }

 private:
  OTL::PresentGlyphs fCoverage;
};
