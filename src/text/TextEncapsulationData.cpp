/*
 * Turns an encapsulation attribute, given as a dictionary or as a KXTextEncapsulation, into
 * settings, and works out from them the font size, weight and platter measures. The constructor
 * first takes size, weight class and cap height from the text's font, then lets one of the Read
 * overloads replace the defaults that the header gives. The measures are computed on demand: they
 * go through GetParameter, which interpolates between small tables by weight class and scale and
 * multiplies lengths by the font size. They depend on the text's font, so a fallback font passed
 * in later does not change them.
 */
#include "text/TextEncapsulationData.h"

#include <quillet/QLFontDescriptor.h>

#include <cmath>

#include "core/Algorithms.h"
#include "platform/bedrock/KXTextEncapsulation.h"
#include "platform/plinth/PLNumber.h"
#include "platform/tracery/DRColor.h"

PL_STRING_CONSTANT(kQLTextEncapsulationTraitScale, "QLTextEncapsulationScale");
PL_STRING_CONSTANT(kQLTextEncapsulationTraitPlatterSize, "QLTextEncapsulationPlatterSize");
PL_STRING_CONSTANT(kQLTextEncapsulationTraitShape, "QLTextEncapsulationShape");
PL_STRING_CONSTANT(kQLTextEncapsulationTraitStyle, "QLTextEncapsulationStyle");
PL_STRING_CONSTANT(kQLTextEncapsulationTraitLineWeight, "QLTextEncapsulationLineWidth");
PL_STRING_CONSTANT(kQLTextEncapsulationTraitEnclosureColor, "QLTextEncapsulationEnclosureColor");

// --- Reading the attribute

namespace {

// Fonts without capitals state no such height, or one of anything.
double CapHeightOf(const QLFont* font) {
  constexpr double kUsual = 0.7;  // em
  uint16_t glyph;
  // A font without a glyph for H falls back on its size, so that one of 10 points gets a height of
  // 7.
  return QLFontGetGlyphsForCharacters(font, u"H", &glyph, 1) ? QLFontGetCapHeight(font)
                                                             : kUsual * font->object.GetSize();
}

// Values that the enumeration lacks leave the default.
template <class Choice>
void SetChoice(Choice& choice, int64_t value, Choice last) {
  // The comparison is made on the wide integer, before the cast could cut it. A missing key
  // arrives here as -1 and is turned away like any other value out of range.
  if (value >= 0 && value <= last) choice = Choice(value);
}

}  // namespace

// The font is dereferenced at once and must not be null.
TextEncapsulationData::TextEncapsulationData(PLTypeRef value, const QLFont* font)
    : baseFontSize(font->object.GetSize()),
      weightClass(GetClassOfWeight(QLFontGetWeight(font))),
      baseCapHeight(CapHeightOf(font)) {
  // A value of neither kind passes both tests, and the defaults stand.
  if (const auto* const traits = PLCast<PLDictionary>(value)) Read(*traits);
  if (const auto* const object = PLCast<KXTextEncapsulation>(value)) Read(object->Get().properties);
}

void TextEncapsulationData::Read(const PLDictionary& traits) {
  const auto integer = [&](const PLString* key) {
    const auto* const number = traits.value<PLNumber>(key);
    return number ? number->integer() : -1;
  };
  SetChoice(scale, integer(kQLTextEncapsulationTraitScale), kQLTextEncapsulationScaleLarge);
  SetChoice(platterSize, integer(kQLTextEncapsulationTraitPlatterSize), kQLTextEncapsulationPlatterLarge);
  SetChoice(shape, integer(kQLTextEncapsulationTraitShape), kQLTextEncapsulationShapeCapsule);
  SetChoice(style, integer(kQLTextEncapsulationTraitStyle), kQLTextEncapsulationStyleFilled);
  // The width is taken as it comes. Zero or less makes GetOutlineWidth use the table instead.
  if (const auto* const width = traits.value<PLNumber>(kQLTextEncapsulationTraitLineWeight))
    lineWidth = width->real();
  enclosureColor.Retain(traits.value<DRColor>(kQLTextEncapsulationTraitEnclosureColor));
}

void TextEncapsulationData::Read(const KXTextEncapsulationProperties& properties) {
  // Scale and shape are matched name by name, and any other value keeps the default. Platter size
  // and style are taken over by number, within the range that SetChoice checks.
  if (properties.scale == kKXTextEncapsulationScaleSmall) scale = kQLTextEncapsulationScaleSmall;
  if (properties.scale == kKXTextEncapsulationScaleLarge) scale = kQLTextEncapsulationScaleLarge;
  if (properties.shape == kKXTextEncapsulationShapeRectangle) shape = kQLTextEncapsulationShapeRectangle;
  if (properties.shape == kKXTextEncapsulationShapeCapsule) shape = kQLTextEncapsulationShapeCapsule;
  SetChoice(platterSize, properties.platterSize, kQLTextEncapsulationPlatterLarge);
  SetChoice(style, properties.style, kQLTextEncapsulationStyleFilled);
  lineWidth = properties.lineWeight;
  minimumWidth = properties.minimumWidth;
  enclosureColor.Retain(properties.color);
}

// --- Measures

// The parameters have a scale of weights of their own, which is not that of ClassOfWeight.
uint16_t TextEncapsulationData::GetClassOfWeight(double weight) {
  // The place in this list times 100 is the class, with fractions between neighbours. A weight of
  // 0.35 lies halfway from 0.3 at place 6 to 0.4 at place 7, which gives 650, while a weight of 0
  // gives 400.
  constexpr double kWeights[] = {-0.8, -0.6, -0.4, -0.23, 0,   0.23,
                                 0.3,  0.4,  0.5,  0.56,  0.62};  // classes 0 to 1000
  const auto [low, high] = IndexesBracketing(kWeights, weight, 0.001);
  // With both indexes the same, the division would be by zero.
  const double between = low == high ? 0 : (weight - kWeights[low]) / (kWeights[high] - kWeights[low]);
  return uint16_t(std::round((low + between) * 100));
}

// The columns follow the order of Parameter, so a new parameter needs its column at the same place
// in both tables. For a medium scale and class 700, the outline width is 0.0720 em at 400 and
// 0.1432 em at 1000. Halfway between them is 0.1076 em, or about 1.08 for a font of size 10.
double TextEncapsulationData::GetParameter(Parameter parameter) const {
  // At the weight classes 0, 400 and 1000. Lengths are in em.
  constexpr double kSmall[3][kParameterCount] = {{62.36, 0.4782, 0.4782, 0.6623, 0.9934, 0.0144},
                                                 {621.618, 0.4997, 0.4997, 0.666, 0.999, 0.0659},
                                                 {1581.698, 0.4326, 0.4726, 0.6576, 0.9864, 0.1124}};
  constexpr double kLarge[3][kParameterCount] = {{15.415, 0.7875, 0.7875, 1.0887, 1.6331, 0.0175},
                                                 {447.62, 0.8229, 0.8229, 1.102, 1.653, 0.0801},
                                                 {1148.397, 0.7084, 0.7784, 1.092, 1.638, 0.1841}};
  constexpr double kTowardsLarge[] = {0, 0.43, 1};  // by scale
  const auto at = [&](int weight) {
    // The scale is used as an index here, so it must stay within 0 to 2.
    return std::lerp(kSmall[weight][parameter], kLarge[weight][parameter], kTowardsLarge[scale]);
  };
  // Both branches give at(1) at class 400, so that the measures have no jump there.
  const double value = weightClass <= 400 ? std::lerp(at(0), at(1), weightClass / 400.0)
                                          : std::lerp(at(1), at(2), (weightClass - 400) / 600.0);
  // The weight is a coordinate on the font's axis and not a length, so it does not grow with the
  // size.
  return parameter == kWeightAxis ? value : value * baseFontSize;
}

// Fonts of the user interface also get heavier, so that their strokes match those of the text around.
TPLRef<QLFont> TextEncapsulationData::CreateEncapsulationFont(const QLFont* font) const {
  TPLRef<QLFontDescriptor> weight;
  const TBaseFont* const face = font->object.GetBaseFont();
  if (face && PLEqual(face->GetDesignUITrait(), kQLFontUIFontDesignDefault)) {
    const auto variation = PLDictionary::Make(
        {{PLNumber::Make(uint32_t(Tag("wght"))), PLNumber::Make(GetParameter(kWeightAxis))}});
    weight = PLAdopt(
        QLFontDescriptorCreateWithAttributes(PLDictionary::Make({{kQLFontVariationAttribute, variation}})));
  }
  // The size comes from the text's font and not from the one passed in, so fallback fonts match
  // it. For other designs the descriptor is still null, and no weight is asked for.
  return PLAdopt(QLFontCreateCopyWithAttributes(
      font, GetParameter(IsFilled() ? kFilledFontSize : kOutlinedFontSize), nullptr, weight));
}

double TextEncapsulationData::GetPlatterHeight() const {
  return GetParameter(platterSize == kQLTextEncapsulationPlatterLarge ? kLargeHeight : kRegularHeight);
}

// A width that was asked for is used as it is, without regard to the font size. A filled platter
// has no outline even then.
double TextEncapsulationData::GetOutlineWidth() const {
  return IsFilled() ? 0 : lineWidth > 0 ? lineWidth : GetParameter(kOutlineWidth);
}
