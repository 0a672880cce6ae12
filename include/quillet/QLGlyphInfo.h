// Glyph infos: the glyph to draw for a text in place of those that its characters map to.
//
// A glyph info counts where the attributed text is exactly its base string. A glyph and a glyph name belong
// to a font and do nothing in another; a CID works in every font of its character collection.
#pragma once

#include <quillet/QLFont.h>

using QLGlyphInfoRef = const struct QLGlyphInfo*;

enum class QLCharacterCollection : uint16_t {
  IdentityMapping = 0,  // the CID is the glyph
  CNS1 = 1,
  GB1 = 2,
  Japan1 = 3,
  Japan2 = 4,
  Korea1 = 5,
};

extern "C" {
PL_EXPORT PLTypeID QLGlyphInfoGetTypeID();
// Null when the font has no such glyph.
PL_EXPORT QLGlyphInfoRef QLGlyphInfoCreateWithGlyphName(PLStringRef glyphName, QLFontRef font,
                                                        PLStringRef baseString);
PL_EXPORT QLGlyphInfoRef QLGlyphInfoCreateWithGlyph(uint16_t glyph, QLFontRef font, PLStringRef baseString);
PL_EXPORT QLGlyphInfoRef QLGlyphInfoCreateWithCharacterIdentifier(uint16_t cid,
                                                                  QLCharacterCollection collection,
                                                                  PLStringRef baseString);

// What a glyph info was not made from is null or 0.
PL_EXPORT PLStringRef QLGlyphInfoGetGlyphName(QLGlyphInfoRef info);
PL_EXPORT uint16_t QLGlyphInfoGetGlyph(QLGlyphInfoRef info);
PL_EXPORT uint16_t QLGlyphInfoGetCharacterIdentifier(QLGlyphInfoRef info);  // 65535 for null
PL_EXPORT QLCharacterCollection QLGlyphInfoGetCharacterCollection(QLGlyphInfoRef info);

// For frameworks that build on this library.
PL_EXPORT uint16_t _QLGlyphInfoGetGlyph(QLGlyphInfoRef info);
PL_EXPORT PLStringRef _QLGlyphInfoGetBaseString(QLGlyphInfoRef info);
PL_EXPORT QLFontRef _QLGlyphInfoGetFont(QLGlyphInfoRef info);
}
