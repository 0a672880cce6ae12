// The traits of a face: weight, width, slant and symbolic traits.
#include <cmath>
#include <limits>

#include "faces/FontAttributes.h"
#include "faces/FontStyleInfo.h"
#include "faces/TBaseFont.h"
#include "platform/faceledger/FontProperties.h"

namespace {

TPLRef<PLNumber> NumberIn(const TPLRef<const PLObject>& value) { return PLShare(PLCast<PLNumber>(value)); }

}  // namespace

TPLRef<PLDictionary> TBaseFont::CopyTraits(bool vertical) const {
  auto traits = CopyTraitsInternal();
  return vertical ? CreateTraitsWithSymbolicTraits(traits, kQLTraitVertical, kQLTraitVertical) : traits;
}

TPLRef<PLDictionary> TBaseFont::CopyTraitsInternal() const {
  if (const auto known = fAttributes.Copy(kQLFontTraitsAttribute)) {
    return PLShare(PLCast<PLDictionary>(known));
  }
  bool fromMetadata = false;
  auto traits = CreateTraitsValuesPerFontInfo(&fromMetadata);
  if (!traits) return nullptr;
  if (const auto axes = CopyVariationAxes()) {
    TPLRef<PLNumber> weightClass, widthClass;
    auto varied = CreateTraitsWithVariation(traits, CopyVariation(), axes, *this, &weightClass, &widthClass);
    if (weightClass) fAttributes.Set(kQLFontCSSWeightAttribute, weightClass);
    if (widthClass) {
      const double percent = WidthPercentOfClass(uint16_t(widthClass->integer()));
      fAttributes.Set(kQLFontCSSWidthAttribute, PLNumber::Make(percent));
    }
    if (!fromMetadata) traits = std::move(varied);
  }
  if (auto modified = ModifyTraitsDictionary(traits)) traits = std::move(modified);
  fAttributes.Set(kQLFontTraitsAttribute, traits);
  return traits;
}

TPLRef<PLDictionary> TBaseFont::CreateTraitsValuesPerFontInfo(bool* fromMetadata) const {
  if (!SkipMetadata()) {
    const auto registered = CopyXTPropertyValue(kXTFontPropertyTraits);
    if (const auto* traits = PLCast<PLDictionary>(registered)) {
      *fromMetadata = true;
      return PLShare(traits);
    }
  }
  // A composite font answers for the face that it is drawn with.
  const TPLRef<DRFont> font = IsComponent() ? CopyNativeFont() : PLShare(GetInitializedGraphicsFont());

  FontStyleInfo info;
  info.addOS2(OS2(CopyTable(Tag("OS/2"))));
  const bool isVariable = IsInstance() || CopyVariationAxes();
  if (!isVariable) GetTraitsFromSubfamilyName(*this, info.values);
  info.addOutlines(font);
  info.isColored =
      HasTable(Tag("sbix")) || CopyTable(Tag("CBDT")) || HasTable(Tag("COLR")) || HasTable(Tag("SVG "));
  return info.createTraits();
}

const TTraitsValues* TBaseFont::CreateTraitsValues() const {
  return fTraitsValues.get([&]() -> std::unique_ptr<TTraitsValues> {
    const auto traits = CopyTraitsInternal();
    return traits ? std::make_unique<TTraitsValues>(CreateTraitsValuesFromTraitsDictionary(traits)) : nullptr;
  });
}

uint32_t TBaseFont::GetSymbolicTraitsInternal() const {
  const TTraitsValues* values = CreateTraitsValues();
  return values ? values->symbolic : 0;
}

std::optional<TTraitsValues> TBaseFont::GetListedTraits() const {
  if (GetSplicedDict()) return std::nullopt;  // it has a style of its own
  const auto style = fAttributes.Get<PLDictionary>(kXTFontPropertyListedStyle, [this] {
    return PLShare(PLCast<PLDictionary>(CopyXTPropertyValue(kXTFontPropertyListedStyle)));
  });
  if (!style) return std::nullopt;
  const auto numberOf = [&](const PLString* key) { return uint16_t(*PLIntegerOf(style->value(key))); };
  const uint32_t symbolic = numberOf(kXTSymbolicTrait);
  return TTraitsValues{symbolic, WeightOfClass(numberOf(kXTWeightClass)),
                       kWidthScale[numberOf(kXTWidthClass)], symbolic & kQLTraitItalic ? 1.0 : 0.0};
}

// --- Distance

// Fallback compares many fonts that it never draws: the files of upright ones stay closed.
double TBaseFont::TraitsDistance(const TTraitsValues& values) const {
  const auto listed = fTraitsValues.isPublished() ? std::nullopt : GetListedTraits();
  if (listed && listed->slant == 0) return DistanceBetween(*listed, values);
  const TTraitsValues* own = CreateTraitsValues();
  return own ? DistanceBetween(*own, values) : std::numeric_limits<double>::infinity();
}

// --- CSS weight and width

namespace {

// A face without variation axes answers from its 'OS/2' table.
template <class OfTable, class OfTraits>
TPLRef<PLNumber> CopyCSSValue(const TBaseFont& font, const PLString* key, const OfTable& ofTable,
                              const OfTraits& ofTraits) {
  if (auto known = NumberIn(font.Attributes().Copy(key))) return known;
  const auto variation = font.CopyVariation();
  TPLRef<PLNumber> value;
  if (!variation || variation->count() == 0) value = ofTable(OS2(font.CopyTable(Tag("OS/2"))));
  if (!value) {
    const TTraitsValues* traits = font.CreateTraitsValues();  // keeps what the axes say under the key
    value = NumberIn(font.Attributes().Copy(key));
    if (!value) value = ofTraits(traits);
  }
  font.Attributes().Set(key, value);
  return value;
}

}  // namespace

TPLRef<PLNumber> TBaseFont::CopyCSSWeight() const {
  return CopyCSSValue(
      *this, kQLFontCSSWeightAttribute,
      [](const OS2& table) {
        const auto weight = table.cssWeight();
        return weight ? PLNumber::Make(int32_t(*weight)) : nullptr;
      },
      [](const TTraitsValues* traits) {
        return PLNumber::Make(traits ? int32_t(ClassOfWeight(traits->weight)) : 400);
      });
}

TPLRef<PLNumber> TBaseFont::CopyCSSWidth() const {
  return CopyCSSValue(
      *this, kQLFontCSSWidthAttribute,
      [](const OS2& table) {
        const auto width = WidthClassOf(table);
        return width ? PLNumber::Make(WidthPercentOfClass(*width)) : nullptr;
      },
      [](const TTraitsValues* traits) {
        return traits ? PLNumber::Make(WidthPercentOfClass(ClassOfWidth(traits->width)))
                      : PLNumber::Make(100);
      });
}
