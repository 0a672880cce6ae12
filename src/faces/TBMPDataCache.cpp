/*
 * Fills pages of 256 characters with glyphs, advances and properties, and finds the page of a
 * character, making its plane and the page on first use. A page gets its glyphs first, since
 * advances and classification both start from them. Without advances nothing is classified and the
 * properties stay 0.
 */
#include "faces/TBMPDataCache.h"

#include <algorithm>
#include <string>

#include "faces/CharacterClassifier.h"
#include "platform/plinth/PLUnicode.h"

TUnicodeDataCachePage::TUnicodeDataCachePage(const TBaseFont& font, char32_t first) {
  double advances[kCount] = {};
  uint32_t props[kCount] = {};
  font.GetGlyphsForCharacterRange({PLIndex(first), PLIndex(kCount)}, fGlyphs.data());
  if (font.GetUnscaledAdvances(fGlyphs.data(), advances, AdvanceStride::Widths, kCount)) {
    char16_t text[2 * kCount];
    size_t length = 0;
    for (char32_t i = 0; i < kCount; ++i) length += PLEncodeUTF16(first + i, text + length);
    CharacterClassifier(font, {fGlyphs.data(), advances, AdvanceStride::Widths, props},
                        CharacterClassifier::Pairs::Joined)
        .Classify({text, length}, 0);
  }
  std::transform(std::begin(advances), std::end(advances), fAdvances.begin(),
                 [](double advance) { return float(advance); });
  fProps.assign(props);
}

// The character must not exceed 0x10FFFF, as there are only 17 planes. U+1F600 is in plane 1 on
// page 0xF6, which starts at 0x1F600.
const TUnicodeDataCachePage& TBMPDataCache::PageForCharacter(char32_t character) const {
  const Plane& plane = *fPlanes[character >> 16].get([] { return std::make_unique<Plane>(); });
  return *plane[character >> 8 & 0xFF].get(
      [&] { return std::make_unique<TUnicodeDataCachePage>(fFont, character & ~char32_t(0xFF)); });
}
