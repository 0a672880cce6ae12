// The public functions of font descriptors.
#include <quillet/QLFontDescriptor.h>

#include "discovery/FaceVariants.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"

PLTypeID QLFontDescriptorGetTypeID() { return QLFontDescriptor::kType.identifier(); }

// --- Making descriptors

QLFontDescriptorRef QLFontDescriptorCreateWithNameAndSize(PLStringRef name, double size) {
  // The caller owns the reference that detach gives away, as with the other Create and Copy
  // functions here. A null name makes no descriptor.
  return name ? TPLBase_NEW<QLFontDescriptor>(name, size, 0u).detach() : nullptr;
}

QLFontDescriptorRef QLFontDescriptorCreateWithAttributes(PLDictionaryRef attributes) {
  return QLFontDescriptorCreateWithAttributesAndOptions(attributes, 0);
}

QLFontDescriptorRef QLFontDescriptorCreateWithAttributesAndOptions(PLDictionaryRef attributes,
                                                                   uint32_t options) {
  return attributes ? TPLBase_NEW<QLFontDescriptor>(attributes, options).detach() : nullptr;
}

QLFontDescriptorRef QLFontDescriptorCreateCopyWithAttributes(QLFontDescriptorRef descriptor,
                                                             PLDictionaryRef attributes) {
  if (!descriptor) return nullptr;
  // With nothing to add, the same descriptor comes back with one more reference. The caller
  // releases the result in both cases but must not take it for a separate object.
  if (!attributes || !attributes->count()) return PLShare(descriptor).detach();
  return TPLBase_NEW<QLFontDescriptor>(descriptor->object, attributes).detach();
}

QLFontDescriptorRef QLFontDescriptorCreateCopyWithFeature(QLFontDescriptorRef descriptor, PLNumberRef type,
                                                          PLNumberRef selector) {
  if (!descriptor) return nullptr;
  // A feature needs both numbers; with one missing the descriptor is returned unchanged.
  if (!type || !selector) return PLShare(descriptor).detach();
  return TPLBase_NEW<QLFontDescriptor>(descriptor->object, type, selector).detach();
}

QLFontDescriptorRef QLFontDescriptorCreateCopyWithVariation(QLFontDescriptorRef descriptor, PLNumberRef axis,
                                                            double value) {
  if (!descriptor) return nullptr;
  // Zero is a value like any other, so only a missing axis means no change.
  if (!axis) return PLShare(descriptor).detach();
  return TPLBase_NEW<QLFontDescriptor>(descriptor->object, axis, value, 0u).detach();
}

QLFontDescriptorRef QLFontDescriptorCreateCopyWithSymbolicTraits(QLFontDescriptorRef descriptor,
                                                                 uint32_t traits, uint32_t mask) {
  return descriptor ? TDescriptor::CreateCopyWithSymbolicTraits(*descriptor, traits, mask).detach() : nullptr;
}

QLFontDescriptorRef QLFontDescriptorCreateCopyWithFamily(QLFontDescriptorRef descriptor, PLStringRef family) {
  // Works on the font and not on the attributes: a descriptor that leads to no font gives null,
  // whatever family is asked for.
  const TBaseFont* font = BaseFontOf(descriptor);
  return font ? CreateVariantMatchingFamily(*font, family).detach() : nullptr;
}

// --- Matching

QLFontDescriptorRef QLFontDescriptorCreateMatchingFontDescriptor(QLFontDescriptorRef descriptor,
                                                                 PLSetRef mandatoryAttributes) {
  return descriptor ? descriptor->object.CreateMatchingDescriptor(mandatoryAttributes, 0, 0).detach()
                    : nullptr;
}

PLArrayRef QLFontDescriptorCreateMatchingFontDescriptors(QLFontDescriptorRef descriptor,
                                                         PLSetRef mandatoryAttributes) {
  return QLFontDescriptorCreateMatchingFontDescriptorsWithOptions(descriptor, mandatoryAttributes, 0);
}

PLArrayRef QLFontDescriptorCreateMatchingFontDescriptorsWithOptions(QLFontDescriptorRef descriptor,
                                                                    PLSetRef mandatoryAttributes,
                                                                    uint32_t options) {
  // A null descriptor gives null and not an empty array.
  return descriptor ? descriptor->object.CreateMatchingDescriptors(mandatoryAttributes, options).detach()
                    : nullptr;
}

// --- What descriptors hold and what their fonts are

PLTypeRef QLFontDescriptorCopyAttribute(QLFontDescriptorRef descriptor, PLStringRef attribute) {
  return descriptor && attribute ? descriptor->object.CopyAttributeExternal(attribute).detach() : nullptr;
}

PLDictionaryRef QLFontDescriptorCopyAttributes(QLFontDescriptorRef descriptor) {
  return descriptor ? descriptor->object.CopyAttributes().detach() : nullptr;
}

PLTypeRef QLFontDescriptorCopyLocalizedAttribute(QLFontDescriptorRef descriptor, PLStringRef attribute,
                                                 PLStringRef* language) {
  // Cleared first, so the caller does not read an old value after the early return below.
  if (language) *language = nullptr;
  if (!descriptor || !attribute) return nullptr;
  TPLRef<PLString> used;
  auto value = descriptor->object.CopyLocalizedAttribute(attribute, &used);
  // The reference to the language goes to the caller only if there is a place for it; otherwise
  // used releases it.
  if (language) *language = used.detach();
  return value.detach();
}

PLStringRef QLFontDescriptorCopyName(QLFontDescriptorRef descriptor, PLStringRef nameKey) {
  const TBaseFont* font = nameKey ? BaseFontOf(descriptor) : nullptr;
  return font ? font->CopyName(nameKey).detach() : nullptr;
}

uint32_t QLFontDescriptorGetSymbolicTraits(QLFontDescriptorRef descriptor) {
  if (!descriptor) return 0;
  // A font that is already known answers directly. Otherwise the traits attribute is read, and
  // PLCast keeps a value that is not a dictionary from being used as one.
  if (const TBaseFont* font = descriptor->object.BaseFontIfKnown()) return font->GetSymbolicTraitsInternal();
  const auto traits = descriptor->object.CopyAttribute(kIDTraits, kQLFontTraitsAttribute);
  return GetSymbolicTraitsFromTraits(PLCast<PLDictionary>(traits));
}

double QLFontDescriptorGetWeight(QLFontDescriptorRef descriptor) {
  const TBaseFont* font = BaseFontOf(descriptor);
  const TTraitsValues* values = font ? font->CreateTraitsValues() : nullptr;
  // 0 stands both for a weight of 0 and for a descriptor without font or traits, so callers cannot
  // tell these apart.
  return values ? values->weight : 0;
}

uint32_t QLFontDescriptorGetOptions(QLFontDescriptorRef descriptor) {
  return descriptor ? descriptor->object.Options() : 0;
}

bool QLFontDescriptorIsSystemUIFont(QLFontDescriptorRef descriptor) {
  return descriptor && descriptor->object.IsSystemUIFont();
}

bool QLFontDescriptorIsValid(QLFontDescriptorRef descriptor) {
  const TBaseFont* font = BaseFontOf(descriptor);
  // A descriptor without font counts as valid; only a font that says otherwise, or a null
  // descriptor, gives false. BaseFontOf runs before the null test, so it has to accept null.
  return descriptor && (!font || font->IsValid());
}

bool QLFontDescriptorIsVisible(QLFontDescriptorRef descriptor) {
  const TBaseFont* font = BaseFontOf(descriptor);
  // As with validity, a descriptor without font counts as visible.
  return descriptor && (!font || !font->IsInvisible());
}

bool QLFontDescriptorIsKestrelFont(QLFontDescriptorRef descriptor) {
  const TBaseFont* font = BaseFontOf(descriptor);
  // Here a missing font gives false, unlike in the two functions above.
  return font && font->IsKestrelFont();
}

bool QLFontDescriptorHasPostScriptNameAlias(QLFontDescriptorRef descriptor, PLStringRef alias) {
  // A null or empty alias is turned away before the font is looked up.
  const TBaseFont* font = alias && alias->length() ? BaseFontOf(descriptor) : nullptr;
  if (!font) return false;
  const PLString* const name = font->GetPostScriptName();
  if (PLEqual(alias, name)) return true;
  // The alias may spell an instance, as "Text-Regular_wght028A0000" does. It is resolved to a
  // descriptor whose PostScript name is then compared, so an alias can match without being spelled
  // like the name.
  const auto instance = TDescriptorSource().CopyFontDescriptorFromVariationPostScriptName(alias, 1, 0);
  return instance &&
         PLEqual(instance->object.CopyAttribute(kIDPostScriptName, kQLFontPostScriptNameAttribute), name);
}

PLTypeRef QLFontDescriptorGetClientObject(QLFontDescriptorRef descriptor) {
  // Lent, not given: there is no detach here, so the caller must not release the object.
  return descriptor ? descriptor->object.GetClientObject() : nullptr;
}

void QLFontDescriptorSetClientObject(QLFontDescriptorRef descriptor, PLTypeRef object) {
  // Descriptors are const to callers, but this object is set in place. Everyone who holds the same
  // descriptor sees the change, also those who got it from a copy function that had nothing to
  // add.
  if (descriptor) const_cast<QLFontDescriptor*>(descriptor)->object.SetClientObject(PLObjectOf(object));
}
