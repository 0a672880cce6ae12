#include "faces/FontTraits.h"

#include <quillet/QLFont.h>

#include <cmath>

#include "faces/FontVariation.h"
#include "faces/TBaseFont.h"

namespace {

constexpr double kUprightSlant = 1e-6;  // a slant below this is rounding

std::optional<double> ValueOf(const PLDictionary* values, PLTypeRef key) {
  return values ? PLDoubleOf(values->value(key)) : std::nullopt;
}

void SetSymbolicTraits(PLMutableDictionary& traits, uint32_t symbolic) {
  traits.set(kQLFontSymbolicTrait, PLNumber::Make(symbolic));
}

// The weight and width bits of variable fonts follow the axes; a width near the standard tells nothing.
uint32_t SymbolicTraitsOfVariation(uint32_t symbolic, const StyleValues& values,
                                   std::optional<bool> isItalic) {
  const uint32_t found = values.symbolicTraits();
  uint32_t replaced = 0;
  if (values.weight) replaced |= kQLTraitBold;
  if (found & (kQLTraitExpanded | kQLTraitCondensed)) replaced |= kQLTraitExpanded | kQLTraitCondensed;
  symbolic = (symbolic & ~replaced) | (found & replaced);
  if (!isItalic && !values.slant) return symbolic;
  const bool italic = isItalic ? *isItalic : (found & kQLTraitItalic) != 0;
  return italic ? symbolic | kQLTraitItalic : symbolic & ~kQLTraitItalic;
}

}  // namespace

void StyleValues::fillFrom(const StyleValues& other) {
  if (!weight) weight = other.weight;
  if (!width) width = other.width;
  if (!slant) slant = other.slant;
}

uint32_t StyleValues::symbolicTraits() const {
  uint32_t symbolic = 0;
  if (weight && *weight > kHeaviestMedium) symbolic |= kQLTraitBold;
  if (width && *width > 0.15) symbolic |= kQLTraitExpanded;
  if (width && *width < -0.15) symbolic |= kQLTraitCondensed;
  if (slant && std::abs(*slant) > kUprightSlant) symbolic |= kQLTraitItalic;
  return symbolic;
}

TTraitsValues StyleValues::traits() const {
  return {.weight = weight.value_or(0), .width = width.value_or(0), .slant = slant.value_or(0)};
}

StyleValues StyleValuesOfTraits(const PLDictionary* traits) {
  return {ValueOf(traits, kQLFontWeightTrait), ValueOf(traits, kQLFontWidthTrait),
          ValueOf(traits, kQLFontSlantTrait)};
}

uint32_t GetSymbolicTraitsFromTraits(const PLDictionary* traits) {
  return traits ? uint32_t(PLIntegerOf(traits->value(kQLFontSymbolicTrait)).value_or(0)) : 0;
}

TTraitsValues CreateTraitsValuesFromTraitsDictionary(const PLDictionary* traits) {
  TTraitsValues values = StyleValuesOfTraits(traits).traits();
  values.symbolic = GetSymbolicTraitsFromTraits(traits);
  return values;
}

TPLRef<PLDictionary> CreateTraitsWithSymbolicTraits(const PLDictionary* traits, uint32_t value,
                                                    uint32_t mask) {
  auto changed = PLMake<PLMutableDictionary>(traits);
  const uint32_t symbolic = traits ? (value & mask) | (GetSymbolicTraitsFromTraits(traits) & ~mask) : value;
  if (symbolic || !traits) {
    SetSymbolicTraits(*changed, symbolic);
  } else {
    changed->remove(kQLFontSymbolicTrait);
  }
  return changed;
}

TPLRef<PLDictionary> CreateTraitValues(const StyleValues& values, uint32_t symbolic, const PLString* design) {
  auto traits = PLMake<PLMutableDictionary>();
  if (values.weight) traits->set(kQLFontWeightTrait, PLNumber::Make(*values.weight));
  if (values.width) traits->set(kQLFontWidthTrait, PLNumber::Make(*values.width));
  if (values.slant) {
    const bool leans = std::abs(*values.slant) > kUprightSlant;
    traits->set(kQLFontSlantTrait, PLNumber::Make(leans ? *values.slant : 0.0));
  }
  SetSymbolicTraits(*traits, symbolic | values.symbolicTraits() | kQLTraitComposite);
  if (design) traits->set(kQLFontUIFontDesignTrait, design);
  return traits;
}

TPLRef<PLDictionary> CreateTraitsWithVariation(const PLDictionary* traits, const PLDictionary* variation,
                                               const PLArray* axes, const TBaseFont& font,
                                               TPLRef<PLNumber>* weightClass, TPLRef<PLNumber>* widthClass) {
  if (!axes) return PLShare(traits);
  StyleValues values;
  std::optional<bool> isItalic;
  for (PLTypeRef element : *axes) {
    const auto* axis = PLCast<PLDictionary>(element);
    if (!axis) continue;
    const auto* identifier = axis->value<PLNumber>(kQLFontVariationAxisIdentifierKey);
    switch (identifier ? uint32_t(identifier->integer()) : 0) {
      case Tag("ital"): {
        const double italic = ValueOf(variation, identifier).value_or(0);
        isItalic = italic > 0 && italic <= 1;
        break;
      }
      case Tag("slnt"):
        values.slant = DetermineVariationValue(Tag("slnt"), variation, axis);
        break;
      case Tag("wdth"):
        values.width = DetermineVariationValue(Tag("wdth"), variation, axis, nullptr, widthClass);
        break;
      case Tag("wght"):
        values.weight = DetermineVariationValue(Tag("wght"), variation, axis, weightClass, nullptr);
        break;
    }
  }
  if (!font.IsKestrelFont() && IsNamedInstance(font.GetGraphicsFont())) {
    GetTraitsFromSubfamilyName(font, values);
  }
  values.fillFrom(StyleValuesOfTraits(traits));

  auto varied = PLMake<PLMutableDictionary>(traits);
  if (values.weight) varied->set(kQLFontWeightTrait, PLNumber::Make(*values.weight));
  if (values.width) varied->set(kQLFontWidthTrait, PLNumber::Make(*values.width));
  if (values.slant) varied->set(kQLFontSlantTrait, PLNumber::Make(*values.slant));
  const uint32_t before = GetSymbolicTraitsFromTraits(traits);
  const uint32_t symbolic = SymbolicTraitsOfVariation(before, values, isItalic);
  if (symbolic != before) SetSymbolicTraits(*varied, symbolic);
  return varied;
}

void GetTraitsFromSubfamilyName(const TBaseFont& font, StyleValues& values) {
  if (!values.isComplete()) values.fillFrom(StyleValuesOfName(font.CopyName(kQLFontStyleNameKey)));
}
