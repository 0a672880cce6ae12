// Text in a font with a glyph for each ASCII letter and figure, so that glyphs can be written as text.
#pragma once

#include "shaping/TRunGlue.h"
#include "support/Fonts.h"

// A client's glyphs for a text, deleted ones shown as dots. Those of text from right to left stand in reverse
// in the client's arrays; here they are read in the order of the text too.
class GlyphText {
 public:
  explicit GlyphText(const QLFont* font, const std::string& text, bool isRightToLeft = false)
      : fIsRightToLeft(isRightToLeft), fGlyphs(text.size()), fAdvances(text.size()) {
    const std::u16string characters(text.begin(), text.end());
    font->object.GetBaseFont()->GetGlyphsForCharacters(characters.data(), fGlyphs.data(), long(text.size()));
    if (isRightToLeft) std::reverse(fGlyphs.begin(), fGlyphs.end());
    fView.emplace(font, fGlyphs.data(), fAdvances.data(), PLIndex(text.size()), 0, nullptr, nullptr);
    fView->resizeCallback = [this](PLRange range, uint16_t*& glyphs, DRSize*& advances, DRPoint*&,
                                   PLIndex*&) {
      if (range.length < 0) return true;
      fGlyphs.insert(fGlyphs.begin() + range.location, size_t(range.length), 0);
      fAdvances.insert(fAdvances.begin() + range.location, size_t(range.length), DRSize());
      glyphs = fGlyphs.data();
      advances = fAdvances.data();
      return true;
    };
    fView->DetermineCoverage(fCoverage);
  }

  TRunGlue& view() { return *fView; }
  int direction() const { return fIsRightToLeft ? -1 : 1; }
  std::string text() {
    std::string text;
    for (PLIndex i = 0; i < fView->length(); ++i) {
      text += fView->IsDeleted(i) ? '.' : CharacterOf(fView->GetGlyphID(i));
    }
    if (fIsRightToLeft) std::reverse(text.begin(), text.end());
    return text;
  }

  char CharacterOf(uint16_t glyph) const {
    for (char16_t character = 1; character < 0x80; ++character) {
      uint16_t found = 0;
      fView->BaseFont().GetGlyphsForCharacters(&character, &found, 1);
      if (found == glyph) return char(character);
    }
    return '?';
  }

 private:
  bool fIsRightToLeft;
  std::vector<uint16_t> fGlyphs;
  std::vector<DRSize> fAdvances;
  OTL::AllGlyphBits fCoverage{};
  std::optional<TRunGlue> fView;
};
