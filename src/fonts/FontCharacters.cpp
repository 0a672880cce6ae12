// Maps characters to glyphs, which are those of the face whatever the size.
#include "fonts/FontCharacters.h"

#include <quillet/QLFont.h>

#include <algorithm>

#include "discovery/TDescriptorSource.h"
#include "platform/plinth/PLUnicode.h"

long GetGlyphsForLongCharacters(const TFont& font, const char32_t* characters, uint16_t* glyphs, long count) {
  if (count <= 0) return 0;
  const TBaseFont& face = *font.GetBaseFont();
  TInlineVector<char16_t, 60> text(2 * size_t(count));
  size_t length = 0;
  for (long i = 0; i < count; ++i) {
    const char32_t character = characters[i] < kPLCharacterCount ? characters[i] : U'\xFFFF';
    length += PLEncodeUTF16(character, text.data() + length);
  }
  if (length == size_t(count)) return face.GetGlyphsForCharacters(text.data(), glyphs, count);

  TInlineVector<uint16_t, 30> glyphsOfUnits(length);
  const long mapped = face.GetGlyphsForCharacters(text.data(), glyphsOfUnits.data(), long(length));
  size_t unit = 0;
  for (long i = 0; i < count; ++i) {
    glyphs[i] = glyphsOfUnits[unit];
    unit += characters[i] >= 0x10000 && characters[i] < kPLCharacterCount ? 2 : 1;
  }
  return mapped - (long(length) - count);  // the second unit of a pair counts as mapped
}

bool QLFontGetGlyphsForCharacters(QLFontRef font, const char16_t* characters, uint16_t* glyphs,
                                  PLIndex count) {
  if (!font || !characters || !glyphs || count < 0) return false;
  if (const TFont* own = FontWithFace(font))
    return own->GetBaseFont()->GetGlyphsForCharacters(characters, glyphs, count) == count;
  std::fill_n(glyphs, count, uint16_t(0));
  return false;
}

bool QLFontGetGlyphsForLongCharacters(QLFontRef font, const char32_t* characters, uint16_t* glyphs,
                                      PLIndex count) {
  const TFont* own = FontWithFace(font);
  return own && characters && glyphs && GetGlyphsForLongCharacters(*own, characters, glyphs, count) == count;
}

bool QLFontGetGlyphsForCharacterRange(QLFontRef font, uint16_t* glyphs, PLRange characters) {
  const TFont* own = FontWithFace(font);
  if (!own || !glyphs || !characters.isWithin(kPLCharacterCount)) return false;
  own->GetBaseFont()->GetGlyphsForCharacterRange(characters, glyphs);
  return true;
}

PLStringRef QLFontCopyStringForGlyph(QLFontRef font, uint16_t glyph) {
  const TFont* own = FontWithFace(font);
  if (!own) return PLString::Make(u"").detach();
  const TPLRef<DRFont> face = own->GetBaseFont()->CopyGraphicsFont();
  TInlineVector<char16_t, 30> characters(size_t(DRFontGetMaxUnichars(face)));
  const PLIndex count = DRFontGetUnicharsForGlyph(face, glyph, characters.data());
  return PLString::Make({characters.data(), size_t(std::max<PLIndex>(count, 0))}).detach();
}

PLCharacterSetRef QLFontCopyCharacterSet(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->CopyCharacterSet().detach() : nullptr;
}

PLCharacterSetRef QLFontCopyLogicalCharacterSet(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->CopyCharacterSet().detach() : nullptr;
}

uint32_t QLFontGetStringEncoding(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? uint32_t(own->GetBaseFont()->GetStringEncoding()) : kQLFontStringEncodingNone;
}

PLCharacterSetRef _QLFontCopyPredefinedCharacterSet(PLStringRef name) {
  return TDescriptorSource::CopyPredefinedCharacterSet(name, true).detach();
}
