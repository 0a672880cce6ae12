/*
 * Bridges between fonts and older ways to name them: platform font references, and Stipple
 * instances given by family name, family number and style. The functions going out read the font's
 * face; those coming in build a new font that the caller owns.
 */
#include <quillet/QLLegacyFonts.h>

#include "discovery/legacy/StippleFamilies.h"
#include "fonts/TFont.h"
#include "platform/facereader/NameEncodings.h"
#include "platform/plinth/PLLog.h"

OrvaneFontRef QLFontGetPlatformFont(QLFontRef font, QLFontDescriptorRef* attributes) {
  // Cleared before the face is looked up, so the caller finds null there in each case.
  if (attributes) *attributes = nullptr;
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->GetPlatformFont() : 0;
}

QLFontRef QLFontCreateWithPlatformFont(OrvaneFontRef reference, double size, const DRAffineTransform* matrix,
                                       QLFontDescriptorRef attributes) {
  auto font = TPLBase_NEW<QLFont>(reference, size, matrix, attributes);
  // A font that ends up without a descriptor is released here and null returned.
  return font && font->object.GetDescriptor() ? font.detach() : nullptr;
}

PLArrayRef QLFontCopyStippleInstances(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? CopyStippleInstances(*face).detach() : nullptr;
}

QLFontRef QLFontCreateWithStippleInstance(const uint8_t* familyName, int16_t family, uint8_t style,
                                          double size) {
  constexpr uint16_t kRomanEncoding = 0;
  TPLRef<PLString> name;
  if (familyName) {
    // The first byte holds the length: 3, 'A', 'b', 'c' gives "Abc".
    const TableView bytes(std::as_bytes(std::span(familyName + 1, familyName[0])));
    name = DecodeName(NamePlatform::Haldenware, kRomanEncoding, bytes);
  }
  // The family number counts only when there is no name or it can't be decoded.
  if (!name) name = CopyStippleFamilyName(family);
  QLFontRef font = QLFontCreateWithFontDescriptor(CreateStippleDescriptor(name, style), size, nullptr);
  // Last resort: the font named after family 0.
  if (!font) font = QLFontCreateWithName(CopyStippleFamilyName(0), size, nullptr);
  PLLog(PLLogLevel::Debug, "OrvaneLight: QLFontCreateWithStippleInstance %@ (%d, %d) : %@ ", name.get(),
        family, style, font);
  return font;
}
