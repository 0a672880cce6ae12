// Descriptor attributes that a face answers.
#include <quillet/QLFont.h>

#include <cstring>

#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "platform/bedrock/KXAffineTransform.h"

TPLRef<const PLObject> TBaseFont::CopyAttribute(unsigned long attribute, TPLRef<PLString>* language) const {
  const auto name = [&](const PLString* key) {
    return language ? CopyLocalizedName(key, nullptr, language) : CopyName(key);
  };
  const auto boolean = [](bool value) { return PLShare<const PLObject>(PLBooleanOf(value)); };
  switch (attribute) {
    case kIDName:
    case kIDPostScriptName:
      return language ? name(kQLFontPostScriptNameKey) : fPostScriptName;
    case kIDDisplayName:
      return name(kQLFontFullNameKey);
    case kIDFamilyName:
      return name(kQLFontFamilyNameKey);
    case kIDStyleName:
      return name(kQLFontSubFamilyNameKey);
    case kIDTraits:
      return CopyTraitsInternal();
    case kIDVariationAxes:
      return CopyVariationAxes();
    case kIDVariation:
    case kIDCodableVariation:
      return CopyVariation();
    case kIDMatrix:
      return fAttributes.Copy(kQLFontMatrixAttribute);
    case kIDFrameworkMatrix:
      return AdoptKXAffineTransformAttributeValue(fAttributes.Copy(kQLFontMatrixAttribute));
    case kIDCharacterSet:
      return CopyCharacterSet();
    case kIDLanguages:
      return CopyLocales();
    case kIDHaldenwareEncodings:
      return CopyHaldenwareEncodings();
    case kIDFeatures:
      return CopyFeatures(true);
    case kIDDesignLanguages:
      return CopyDesignLanguages();
    case kIDComponentList:
      return CopyCascadeList();
    case kIDURL:
      return CopyFileURL();
    case kIDFormat:
      return CopyFormat();
    case kIDStringEncoding:
      return CopyStringEncoding();
    case kIDIgnoreScriptAnalysis:
      return CopyIgnoreScriptAnalysis();
    case kIDRegistrationScope:
      return CopyScope();
    case kIDPriority:
      return CopyPriority();
    case kIDSearchDomain:
      return CopySearchDomain();
    case kIDEnabled:
      return CopyIsEnabled();
    case kIDReferenceURL:
      return CopyFontURL();
    case kIDDownloadable:
      return CopyIsDownloadable();
    case kIDDownloaded:
      return CopyHasBeenDownloaded();
    case kIDOpticalPointSizes:
      return CopyOpticalPointSizes();
    case kIDCSSWeight:
      return CopyCSSWeight();
    case kIDCSSWidth:
      return CopyCSSWidth();
    case kIDMorxConversionResult:
      return fAttributes.Copy(kQLFontMorxConversionResultAttribute);
    case kIDUserInstalled:
      return boolean(IsUserInstalled());
    case kIDDownloadableStub:
      return boolean(Flags(kFontDownloadable));
    case kIDWeightAxisValue:
      return CopyWeightAxisValue();
    default:
      return nullptr;
  }
}

TPLRef<const PLObject> TBaseFont::CopyAttribute(const PLString* key, TPLRef<PLString>* language) const {
  return CopyAttribute(GetFontAttributeID(key), language);
}

TPLRef<const PLObject> TBaseFont::AdoptKXAffineTransformAttributeValue(TPLRef<const PLObject> value) {
  const auto* data = PLCast<PLData>(value);
  DRAffineTransform transform;
  if (!data || data->bytes().size() < sizeof transform) return nullptr;
  std::memcpy(&transform, data->bytes().data(), sizeof transform);
  return PLMake<KXAffineTransform>(transform);
}

TPLRef<PLDictionary> TBaseFont::CreateDescriptorAttributes() const {
  const auto matrix = fAttributes.Copy(kQLFontMatrixAttribute);
  TInlineVector<PLTypeRef, 30> keys;
  TInlineVector<TPLRef<const PLObject>, 30> values;
  const auto add = [&](const PLString* key, const TPLRef<const PLObject>& value) {
    if (!value) return;
    keys.push_back(key);
    values.push_back(value);
  };
  add(kQLFontNameAttribute, fPostScriptName);
  add(kQLFontMatrixAttribute, matrix);
  AddDescriptorAttributes(keys, values);

  auto attributes = PLMake<PLMutableDictionary>();
  for (size_t i = 0; i < keys.size(); ++i) attributes->add(keys[i], values[i].get());
  return PLDictionaryImmutableCopy(attributes);
}
