// The traits of a font, and copies of it with other traits or in another family.
#include <quillet/QLFont.h>

#include "fonts/face/FontTraits.h"
#include "fonts/sized/TFont.h"

namespace {

const TTraitsValues* TraitsOf(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CreateTraitsValues() : nullptr;
}

// A size of 0 is that of the font.
QLFontRef CreateVariant(const QLFontDescriptor* variant, QLFontRef font, double size,
                        const DRAffineTransform* matrix) {
  if (!variant) return nullptr;
  if (size == 0) size = font->object.GetSize();
  return TPLBase_NEW<QLFont>(variant, size, matrix, nullptr).detach();
}

}  // namespace

uint32_t QLFontGetSymbolicTraits(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return 0;
  return face->GetSymbolicTraitsInternal() | (font->object.IsVertical() ? kQLTraitVertical : 0u);
}

uint32_t QLFontGetPhysicalSymbolicTraits(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->GetPhysicalSymbolicTraits() : 0;
}

PLDictionaryRef QLFontCopyTraits(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyTraits(font->object.IsVertical()).detach() : nullptr;
}

double QLFontGetWeight(QLFontRef font) {
  const TTraitsValues* traits = TraitsOf(font);
  return traits ? traits->weight : 0;
}

double QLFontGetWidth(QLFontRef font) {
  const TTraitsValues* traits = TraitsOf(font);
  return traits ? traits->width : 0;
}

QLFontRef QLFontCreateCopyWithSymbolicTraits(QLFontRef font, double size, const DRAffineTransform* matrix,
                                             uint32_t traits, uint32_t mask) {
  if (!BaseFontOf(font)) return nullptr;
  const auto descriptor = font->object.CopyDescriptor(false);
  const auto variant = PLAdopt(QLFontDescriptorCreateCopyWithSymbolicTraits(descriptor, traits, mask));
  return CreateVariant(variant, font, size, matrix);
}

QLFontRef QLFontCreateCopyWithFamily(QLFontRef font, double size, const DRAffineTransform* matrix,
                                     PLStringRef family) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  const auto variant = face->CreateVariantMatchingFamily(family);
  return CreateVariant(variant, font, size, matrix);
}
