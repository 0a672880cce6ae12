#include "fonts/FontCopies.h"

#include <quillet/QLFont.h>

TPLRef<QLFont> CreateCopyOfFontWith(const QLFont* font, const PLString* attribute, PLTypeRef value) {
  const auto attributes =
      PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make({{attribute, value}})));
  return PLAdopt(QLFontCreateCopyWithAttributes(font, 0, nullptr, attributes));
}

TPLRef<QLFont> CreateCopyOfFontWithFeature(const QLFont* font, uint16_t type, uint16_t selector) {
  if (!font) return nullptr;
  const auto descriptor = PLAdopt(QLFontDescriptorCreateCopyWithFeature(
      font->object.CopyDescriptor(false), PLNumber::Make(int32_t(type)), PLNumber::Make(int32_t(selector))));
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr));
}

TPLRef<QLFont> CreateCopyOfFontWithPalette(const QLFont* font, PLTypeRef palette) {
  if (!font) return nullptr;
  const auto descriptor = PLAdopt(QLFontDescriptorCreateCopyWithAttributes(
      font->object.CopyDescriptor(false), PLDictionary::Make({{kQLFontPaletteAttribute, palette}})));
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr));
}
