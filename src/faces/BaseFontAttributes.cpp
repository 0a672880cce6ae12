// Descriptor attributes that a face answers.
#include <quillet/QLFont.h>

#include <cstring>

#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "platform/bedrock/KXAffineTransform.h"

namespace {

// A matrix attribute, 48 bytes of data, as the object that frameworks above know; null for other values.
TPLRef<const PLObject> FrameworkMatrix(TPLRef<const PLObject> value) {
  const auto* data = PLCast<PLData>(value);
  DRAffineTransform transform;
  // Shorter data would be read past its end. Of longer data, only the first bytes count.
  if (!data || data->bytes().size() < sizeof transform) return nullptr;
  // The bytes are copied because data need not be aligned for the doubles of a transform.
  std::memcpy(&transform, data->bytes().data(), sizeof transform);
  return PLMake<KXAffineTransform>(transform);
}

}  // namespace

// Answers one attribute by its number; null means that the face has no such attribute or no value
// for it. A language pointer switches the names to localized ones and is handed on to that
// look-up. The other attributes ignore it.
TPLRef<const PLObject> TBaseFont::CopyAttribute(unsigned long attribute, TPLRef<PLString>* language) const {
  const auto name = [&](const PLString* key) {
    return language ? CopyLocalizedName(key, nullptr, language) : CopyName(key);
  };
  const auto boolean = [](bool value) { return PLShare<const PLObject>(PLBooleanOf(value)); };
  switch (attribute) {
    case kIDName:
    case kIDPostScriptName:
      // Without a language, the PostScript name comes straight from the member, with no look-up by
      // key.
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
      // The matrix is not worked out here. It is there only if somebody has put it into the cache,
      // and the same goes for the framework matrix below, which is converted anew for each call.
      return fAttributes.Copy(kQLFontMatrixAttribute);
    case kIDFrameworkMatrix:
      return FrameworkMatrix(fAttributes.Copy(kQLFontMatrixAttribute));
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
      return PLNumber::Make(int32_t(GetFormat()));
    case kIDStringEncoding:
      // This one is passed as a 64-bit integer, while the other numbers made in this switch have
      // 32 bits.
      return PLNumber::Make(int64_t(GetStringEncoding()));
    case kIDIgnoreScriptAnalysis: {
      // The value has three states: 0 means that the attribute is absent, 2 gives true, and any
      // other value, such as 1, gives false.
      const int value = GetScriptAnalysisValue();
      return value ? boolean(value == 2) : nullptr;
    }
    case kIDRegistrationScope:
      return PLNumber::Make(int32_t(GetScope()));
    case kIDPriority:
      return PLNumber::Make(uint32_t(GetPriority()));
    case kIDSearchDomain:
      return PLNumber::Make(uint32_t(GetSearchDomain()));
    case kIDEnabled:
      // This is a number, not a boolean object, unlike kIDUserInstalled below. Callers that check
      // the object's type depend on the difference.
      return PLNumber::Make(int32_t(IsEnabled()));
    case kIDReferenceURL:
      return CopyFontURL();
    case kIDDownloadable:
      return PLNumber::Make(int32_t(IsDownloadable()));
    case kIDDownloaded:
      return PLNumber::Make(int32_t(HasBeenDownloaded()));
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
      // Comes from the face's flags, whereas kIDDownloadable asks IsDownloadable() and gives a
      // number.
      return boolean(Flags(kFontDownloadable));
    case kIDWeightAxisValue:
      return CopyWeightAxisValue();
    default:
      return nullptr;
  }
}

// Keys are turned into numbers first, so both overloads give the same answers.
TPLRef<const PLObject> TBaseFont::CopyAttribute(const PLString* key, TPLRef<PLString>* language) const {
  return CopyAttribute(GetFontAttributeID(key), language);
}

TPLRef<PLDictionary> TBaseFont::CreateDescriptorAttributes() const {
  const auto matrix = fAttributes.Copy(kQLFontMatrixAttribute);
  // Keys and values are paired by position. The keys are bare pointers, so they must live until
  // the dictionary is made; the values are held by references.
  TInlineVector<PLTypeRef, 30> keys;
  TInlineVector<TPLRef<const PLObject>, 30> values;
  const auto add = [&](const PLString* key, const TPLRef<const PLObject>& value) {
    // An attribute without a value is left out altogether, so its key is missing from the result.
    if (!value) return;
    keys.push_back(key);
    values.push_back(value);
  };
  add(kQLFontNameAttribute, fPostScriptName);
  add(kQLFontMatrixAttribute, matrix);
  // This call has to append as many keys as values, or the loop below would pair them wrongly.
  AddDescriptorAttributes(keys, values);

  auto attributes = PLMake<PLMutableDictionary>();
  for (size_t i = 0; i < keys.size(); ++i) attributes->add(keys[i], values[i].get());
  return PLDictionaryImmutableCopy(attributes);
}
