// The variation axes of a face, its coordinates on them, and its optical sizes.
#include <quillet/QLFont.h>

#include "faces/FontAttributes.h"
#include "faces/FontNameTable.h"
#include "faces/FontVariation.h"
#include "faces/TBaseFont.h"
#include "platform/facereader/OS2.h"
#include "platform/substitutes/SubstitutionTable.h"

TPLRef<PLArray> TBaseFont::CopyVariationAxes() const {
  if (IsKestrelColorEmoji()) return nullptr;
  if (const auto known = CopyAttributeInternal(kQLFontVariationAxesAttribute))
    return PLShare(PLCast<PLArray>(known));
  const auto properties = CopyVariationProperties();
  if (PLTypeRef known = properties ? properties->value(kQLFontVariationAxesAttribute) : nullptr)
    return PLShare(PLCast<PLArray>(known));
  TPLRef<PLArray> axes = ::CopyVariationAxes(GetInitializedGraphicsFont());
  SetAttributeInternal(axes ? axes.get() : kPLNull, kQLFontVariationAxesAttribute);
  return axes;
}

// What the registry knows. The null object stands for a face without axes, which need not be opened for that.
TPLRef<PLDictionary> TBaseFont::CopyVariationProperties() const {
  const auto answer = CopyXTProperties(GetVariationPropertyKeys());
  if (!answer) return nullptr;
  auto properties = PLMake<PLMutableDictionary>(answer);
  const auto* axes = answer->value<PLArray>(kQLFontVariationAxesAttribute);
  if (const auto* variation = answer->value<PLDictionary>(kQLFontVariationAttribute))
    properties->set(kQLFontVariationAttribute, CreateValidVariation(axes, variation));
  SetAttributesInternal(properties);
  return properties;
}

TPLRef<PLDictionary> TBaseFont::CopyVariation() const {
  if (const auto known = CopyAttributeInternal(kQLFontVariationAttribute))
    return PLShare(PLCast<PLDictionary>(known));
  const auto properties = CopyVariationProperties();
  if (PLTypeRef known = properties ? properties->value(kQLFontVariationAttribute) : nullptr)
    return PLShare(PLCast<PLDictionary>(known));
  TPLRef<PLDictionary> variation = CreateVariationDictFromGraphicsFont(GetInitializedGraphicsFont());
  SetAttributeInternal(variation ? variation.get() : kPLNull, kQLFontVariationAttribute);
  return variation;
}

TPLRef<PLArray> TBaseFont::CopyVariationAxesExternal() const {
  const auto axes = CopyVariationAxes();
  const FRFont* parserFont = DRFontGetParserFont(GetInitializedGraphicsFont());
  if (!axes || !parserFont) return axes;
  const FRNameTable names(parserFont);
  auto localized = PLMake<PLMutableArray>(axes);
  for (PLIndex i = 0; i < axes->count(); ++i) {
    const auto* axis = axes->at<PLDictionary>(i);
    const auto tag = axis ? PLIntegerOf(axis->value(kQLFontVariationAxisIdentifierKey)) : std::nullopt;
    for (const FRAxis& recorded : parserFont->axes) {
      if (recorded.tag != tag) continue;
      const auto name =
          CopyLocalizedFontNameInternal(nullptr, &names, recorded.nameID, nullptr, PLSTR("AxisNames"));
      if (!name.text || PLEqual(name.text, axis->value(kQLFontVariationAxisNameKey))) break;
      auto renamed = PLMake<PLMutableDictionary>(axis);
      renamed->set(kQLFontVariationAxisNameKey, name.text);
      localized->set(i, renamed);
      break;
    }
  }
  return PLArrayImmutableCopy(localized);
}

TPLRef<PLNumber> TBaseFont::CopyWeightAxisValue() const {
  if (const auto known = CopyAttributeInternal(kQLFontWeightAxisValueAttribute))
    return PLShare(PLCast<PLNumber>(known));
  const auto variation = CopyVariation();
  TPLRef<PLNumber> value(variation ? variation->value<PLNumber>(&kWeightAxis) : nullptr);
  if (!value) {
    const auto axes = CopyVariationAxes();
    if (const PLDictionary* axis = FindAxis(axes, &kWeightAxis))
      value = PLShare(axis->value<PLNumber>(kQLFontVariationAxisDefaultValueKey));
  }
  SetAttributeInternal(value ? value.get() : kPLNull, kQLFontWeightAxisValueAttribute);
  return value;
}

// --- Optical sizes

TPLRef<PLDictionary> TBaseFont::CopyOpticalSizeAxis() const {
  const auto axes = CopyVariationAxes();
  const PLDictionary* axis = FindAxis(axes, &kOpticalSizeAxis);
  // In an instance for its size, a font that stands for another would lose that one's name and weight.
  const PLString* name = axis ? GetPostScriptName() : nullptr;
  return name && FindSubstituteFont(name->utf8()) ? nullptr : PLShare(axis);
}

namespace {

// Twentieths of a point, the upper size in the upper 16 bits.
constexpr uint32_t kEverySize = 0xFFFFu << 16;

}  // namespace

TPLRef<PLNumber> TBaseFont::CopyOpticalPointSizes() const {
  if (const auto known = CopyAttributeInternal(kQLFontOpticalPointSizesAttribute))
    return PLShare(PLCast<PLNumber>(known));
  const OS2 os2(CopyTable(Tag("OS/2")));
  const auto sizes = PLNumber::Make(
      os2.hasPointSizes() ? uint32_t(os2.upperPointSize) << 16 | os2.lowerPointSize : kEverySize);
  SetAttributeInternal(sizes, kQLFontOpticalPointSizesAttribute);
  return sizes;
}

bool TBaseFont::GetOpticalPointSizes(double* lower, double* upper) const {
  constexpr double kUnitsPerPoint = 20;
  const auto sizes = CopyOpticalPointSizes();
  if (!sizes || sizes->integer() == kEverySize) return false;
  *lower = double(sizes->integer() & 0xFFFF) / kUnitsPerPoint;
  *upper = double(sizes->integer() >> 16 & 0xFFFF) / kUnitsPerPoint;
  return true;
}

double TBaseFont::GetOpticalLeading(double, double leading) const { return leading; }
