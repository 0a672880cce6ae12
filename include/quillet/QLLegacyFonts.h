// Fonts as old programs name them: by a number, or by a family and style bits.
#pragma once

#include <quillet/QLFont.h>

using OrvaneFontRef = uint32_t;  // 0: none

enum QLStippleStyle : uint8_t { kQLStippleStyleBold = 0x1, kQLStippleStyleItalic = 0x2 };

extern "C" {

// 0 for a font that is neither installed nor registered. `attributes`, when given, is set to null.
PL_EXPORT OrvaneFontRef QLFontGetPlatformFont(QLFontRef font, QLFontDescriptorRef* attributes);
// The default font for a number that this process did not give out.
PL_EXPORT QLFontRef QLFontCreateWithPlatformFont(OrvaneFontRef reference, double size,
                                                 const DRAffineTransform* matrix,
                                                 QLFontDescriptorRef attributes);

// The name is a length byte and that many bytes in the old Roman encoding. Without one the number counts: 20
// is the default serif family, 4 and 22 the monospaced one, and any other the sans-serif one.
PL_EXPORT QLFontRef QLFontCreateWithStippleInstance(const uint8_t* familyName, int16_t family, uint8_t style,
                                                    double size);
// The numbered families and styles that give the font, highest style first; null when none does. Each is a
// dictionary with these entries:
PL_EXPORT PLArrayRef QLFontCopyStippleInstances(QLFontRef font);
extern PL_EXPORT const PLStringRef kQLFontStippleFamilyIdentifierKey;  // a number
extern PL_EXPORT const PLStringRef kQLFontStippleStyleKey;             // a number: QLStippleStyle bits
extern PL_EXPORT const PLStringRef kQLFontStippleFamilyNameKey;        // a string
extern PL_EXPORT const PLStringRef kQLFontStippleEncodingKey;          // a number: the old text encoding
}
