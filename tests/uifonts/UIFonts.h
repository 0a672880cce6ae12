// System fonts for tests, and what they are drawn with.
#pragma once

#include <quillet/Quillet.h>

#include "faces/FontTraits.h"
#include "fonts/TFont.h"
#include "support/Objects.h"

// With size 0 the font gets the size that belongs to its type.
inline TPLRef<QLFont> UIFont(uint32_t type, double size = 0, const PLString* language = nullptr) {
  return PLAdopt(QLFontCreateUIFontForLanguage(QLFontUIFontType(type), size, language));
}

inline TPLRef<QLFont> FontFor(const QLFontDescriptor* descriptor) {
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr));
}

inline TPLRef<QLFont> FontFor(std::initializer_list<PLDictionary::Pair> attributes) {
  return FontFor(PLAdopt(QLFontDescriptorCreateWithAttributes(PLDictionary::Make(attributes))));
}

// Takes the font apart into a plain dictionary of attributes and builds a new descriptor from
// that, so the font has to be found again by its attributes alone.
inline TPLRef<QLFont> ThroughDescriptor(const QLFont* font) {
  const auto descriptor = PLAdopt(QLFontCopyFontDescriptor(font));
  return FontFor(
      PLAdopt(QLFontDescriptorCreateWithAttributes(PLAdopt(QLFontDescriptorCopyAttributes(descriptor)))));
}

// The mask selects the trait bits to change and traits holds their new values: a bit in the mask
// but not in traits is cleared. Size 0 keeps the size of the font.
inline TPLRef<QLFont> Variant(const QLFont* font, uint32_t traits, uint32_t mask) {
  return PLAdopt(QLFontCreateCopyWithSymbolicTraits(font, 0, nullptr, traits, mask));
}

// The name of the physical font: ".ZRKX-Regular".
inline std::string PhysicalName(const QLFont* font) {
  return Text(font ? DRFontCopyPostScriptName(BaseFontOf(font)->CopyGraphicsFont()) : nullptr);
}

inline double WeightOf(const QLFont* font) { return BaseFontOf(font)->CreateTraitsValues()->weight; }

inline double LineHeightOf(const QLFont* font) {
  return QLFontGetAscent(font) + QLFontGetDescent(font) + QLFontGetLeading(font);
}
