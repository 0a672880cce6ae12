// The traits of a font, and copies of it with other traits or in another family.
#include <quillet/QLFont.h>

#include "core/Containers.h"
#include "discovery/FaceVariants.h"
#include "faces/FontTraits.h"
#include "fonts/TFont.h"

namespace {

// Null without a face, which QLFontGetWeight and QLFontGetWidth turn into 0. Their callers can't
// tell that from a trait whose value is 0.
const TTraitsValues* TraitsOf(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CreateTraitsValues() : nullptr;
}

// The variant's face, used as the font is, but for the matrix and the feature settings. A size of 0 is that
// of the font.
QLFontRef CreateVariant(const QLFontDescriptor* variant, const TFont& font, double size,
                        const DRAffineTransform* matrix, uint32_t traits = 0, uint32_t mask = 0) {
  if (!variant) return nullptr;
  const auto descriptor = font.CopyDescriptor(false);
  // A dictionary of its own, so the changes below don't reach the variant's descriptor, which
  // others may share.
  const TPLMutableDictionary attributes(variant->object.GetAttributes(true));
  // The new font takes its matrix from the argument alone, also when that is null.
  attributes->remove(kQLFontMatrixAttribute);
  // If the variant is the font's own descriptor, the settings in it are the font's, which are not
  // to be carried over. Settings of a different variant belong to that variant and stay.
  if (variant == descriptor) attributes->remove(kQLFontFeatureSettingsAttribute);
  for (const PLString* use :
       {kQLFontOrientationAttribute, kQLFontCascadeListAttribute, kQLFontFallbackOptionAttribute,
        kQLFontDescriptorLanguageAttribute, kQLFontOpticalSizeAttribute, kQLFontTrackAttribute,
        kQLFontUnscaledTrackingAttribute, kQLFontFixedAdvanceAttribute, kQLFontBaselineAdjustAttribute,
        kQLFontPaletteAttribute, kQLFontPaletteColorsAttribute}) {
    // Read from the font's descriptor and not from the variant's: these attributes say how the
    // font is used, and a variant found by traits or family needn't know them.
    if (PLTypeRef value = descriptor->object.GetAttributes(true)->value(use)) attributes->add(use, value);
  }
  // The mask decides whether the orientation changes, the traits only to what. With the vertical
  // bit in the mask but not in the traits, a vertical font becomes horizontal; without it in the
  // mask, the font's orientation stays. This has to follow the loop, so that set() replaces what
  // the loop copied.
  if (mask & kQLTraitVertical) {
    const int orientation =
        traits & kQLTraitVertical ? kQLFontOrientationVertical : kQLFontOrientationHorizontal;
    attributes->set(kQLFontOrientationAttribute, PLNumber::Make(orientation).get());
  }
  const auto request =
      TPLBase_NEW<QLFontDescriptor>(variant->object, variant->object.GetBaseFont(), attributes.get());
  return QLFontCreateWithFontDescriptor(request, size == 0 ? font.GetSize() : size, matrix);
}

}  // namespace

uint32_t QLFontGetSymbolicTraits(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return 0;
  // Vertical is a matter of the font and not of its face, so two fonts of one face can differ in
  // this bit.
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
  // Adopts the reference that the Create function returns, so it is released on the way out. If no
  // variant is found, this is null and so is the result of CreateVariant.
  const auto variant = PLAdopt(QLFontDescriptorCreateCopyWithSymbolicTraits(descriptor, traits, mask));
  // Traits and mask are handed on for the vertical bit alone; the others have done their work in
  // the choice of the variant.
  return CreateVariant(variant, font->object, size, matrix, traits, mask);
}

QLFontRef QLFontCreateCopyWithFamily(QLFontRef font, double size, const DRAffineTransform* matrix,
                                     PLStringRef family) {
  const TBaseFont* face = BaseFontOf(font);
  if (!face) return nullptr;
  const auto variant = CreateVariantMatchingFamily(*face, family);
  return CreateVariant(variant, font->object, size, matrix);
}
