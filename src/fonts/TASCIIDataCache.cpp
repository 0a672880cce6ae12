/*
 * Looks up the glyphs and advances of a font's Latin-1 characters at once, and the properties that
 * shaping and line breaking need on first use. Both later tables read the font again through a
 * reference, and the shaping one also reads the glyphs stored by the constructor.
 */
#include "fonts/TASCIIDataCache.h"

#include "fonts/TFont.h"

namespace {

constexpr size_t kSoftHyphen = TASCIIDataCache::IndexOf(0xAD);  // which never shows by itself

}  // namespace

TASCIIDataCache::TASCIIDataCache(const TFont& font) : fFont(font) {
  const TBaseFont& face = *font.GetBaseFont();
  face.GetGlyphsForCharacterRange({0x20, 0x60}, fGlyphs.data());
  // U+00A0 has index 0xA0 - 0x40 = 0x60, right after U+007F at 0x5F.
  face.GetGlyphsForCharacterRange({0xA0, 0x60}, fGlyphs.data() + 0x60);
  font.GetUnsummedAdvancesForGlyphs(fGlyphs.data(), fAdvances.data(), AdvanceStride::Widths, kCount,
                                    kQLFontOrientationDefault);
  // Done after the lookups, which would otherwise overwrite both values.
  fGlyphs[kSoftHyphen] = kNoGlyph;
  fAdvances[kSoftHyphen] = 0;
}

const TASCIIDataCache::Props& TASCIIDataCache::InitProps() const {
  return *fProps.get([this] {
    auto props = std::make_unique<Props>();
    for (const char16_t space : {0x20, 0xA0}) (*props)[IndexOf(space)] = kCharacterIsWhitespace;
    const auto mark = [&](bool anyLanguage, uint16_t prop) {
      fFont.IterateShapingGlyphs(fGlyphs.data(), kCount, anyLanguage,
                                 [&](long index) { (*props)[size_t(index)] |= prop; });
    };
    fFont.InitShapingGlyphs();
    mark(false, kLatinIsShaped);
    mark(true, kLatinIsShapedForLanguage);
    (*props)[kSoftHyphen] = kCharacterIsDeleted;
    return props;
  });
}

const TASCIIDataCache::Controls& TASCIIDataCache::InitC0Whitespace() const {
  return *fControls.get([this] {
    auto controls = std::make_unique<Controls>();
    std::array<uint16_t, 5> glyphs;
    fFont.GetBaseFont()->GetGlyphsForCharacterRange({'\t', PLIndex(glyphs.size())}, glyphs.data());
    for (size_t i = 0; i < glyphs.size(); ++i) {
      // Index 0 is the tab; 1 to 4 are U+000A to U+000D, which end a line.
      const uint32_t kind = i == 0 ? kCharacterIsTab : kCharacterBreaksLine;
      (*controls)[i] = {glyphs[i], uint16_t(kCharacterIsWhitespace | kind)};
    }
    return controls;
  });
}
