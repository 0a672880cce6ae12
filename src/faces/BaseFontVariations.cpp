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
  return fAttributes.Get<PLArray>(kQLFontVariationAxesAttribute, [this] {
    const auto properties = CopyVariationProperties();
    PLTypeRef known = properties ? properties->value(kQLFontVariationAxesAttribute) : nullptr;
    return known ? PLShare(PLCast<PLArray>(known)) : ::CopyVariationAxes(GetInitializedGraphicsFont());
  });
}

// What the registry knows. The null object stands for a face without axes, which need not be opened for that.
TPLRef<PLDictionary> TBaseFont::CopyVariationProperties() const {
  const auto answer = CopyXTProperties(GetVariationPropertyKeys());
  if (!answer) return nullptr;
  auto properties = PLMake<PLMutableDictionary>(answer);
  const auto* axes = answer->value<PLArray>(kQLFontVariationAxesAttribute);
  if (const auto* variation = answer->value<PLDictionary>(kQLFontVariationAttribute))
    properties->set(kQLFontVariationAttribute, CreateValidVariation(axes, variation));
  fAttributes.SetAll(properties);
  return properties;
}

TPLRef<PLDictionary> TBaseFont::CopyVariation() const {
  return fAttributes.Get<PLDictionary>(kQLFontVariationAttribute, [this] {
    const auto properties = CopyVariationProperties();
    PLTypeRef known = properties ? properties->value(kQLFontVariationAttribute) : nullptr;
    return known ? PLShare(PLCast<PLDictionary>(known))
                 : CreateVariationDictFromGraphicsFont(GetInitializedGraphicsFont());
  });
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
  return fAttributes.Get<PLNumber>(kQLFontWeightAxisValueAttribute, [this] {
    const auto variation = CopyVariation();
    const auto* value = variation ? variation->value<PLNumber>(&kWeightAxis) : nullptr;
    if (value) return PLShare(value);
    const auto axes = CopyVariationAxes();
    const PLDictionary* axis = FindAxis(axes, &kWeightAxis);
    return PLShare(axis ? axis->value<PLNumber>(kQLFontVariationAxisDefaultValueKey) : nullptr);
  });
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
  return fAttributes.Get<PLNumber>(kQLFontOpticalPointSizesAttribute, [this] {
    const OS2 os2(CopyTable(Tag("OS/2")));
    return PLNumber::Make(os2.hasPointSizes() ? uint32_t(os2.upperPointSize) << 16 | os2.lowerPointSize
                                              : kEverySize);
  });
}

bool TBaseFont::GetOpticalPointSizes(double* lower, double* upper) const {
  constexpr double kUnitsPerPoint = 20;
  const auto sizes = CopyOpticalPointSizes();
  if (!sizes || sizes->integer() == kEverySize) return false;
  *lower = double(sizes->integer() & 0xFFFF) / kUnitsPerPoint;
  *upper = double(sizes->integer() >> 16 & 0xFFFF) / kUnitsPerPoint;
  return true;
}
