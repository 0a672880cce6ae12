/*
 * Turns a request for fonts into a question that the registry can answer. Attributes that select
 * fonts are picked out of the request, then their keys are changed to those the registry is asked
 * with and hidden names are taken out. Alongside, option bits are translated twice, from a
 * descriptor's to those of matching and from those to the registry's. Whether a name is asked for
 * influences both the properties and the options, which is why CopyXTypeRequestProperties produces
 * the two together.
 */
#include "discovery/MatchingRequest.h"

#include "core/TInlineVector.h"
#include "faces/FontAttributes.h"
#include "platform/faceledger/FaceLedger.h"

uint32_t AsMatchingOptions(uint32_t descriptorOptions) {
  // Bits outside this list, such as kQLMatchNames and kQLMatchNoDuplicates, are not handed on.
  constexpr uint32_t kKept = kQLMatchNoActivation | kQLMatchSystemFirst | kQLMatchNoSplicedFonts |
                             kQLMatchDisabledToo | kQLMatchSystemUICopy;
  uint32_t options = descriptorOptions & kKept;
  // Any bit of kQLMatchSystemUI brings in all of it.
  if (descriptorOptions & kQLMatchSystemUI) options |= kQLMatchSystemUI;
  return options;
}

// --- Attributes

const PLSet* GetMatchableAttributes() {
  // Built on first use and detached, so the set lives until the process ends and callers only
  // borrow it. Another attribute here also needs room in the list of
  // CopyMandatoryMatchableRequest, which is laid out for these 20.
  static const PLSet* const attributes = PLSet::Make({kQLFontPostScriptNameAttribute,
                                                      kQLFontNameAttribute,
                                                      kQLFontDisplayNameAttribute,
                                                      kQLFontFamilyNameAttribute,
                                                      kQLFontStyleNameAttribute,
                                                      kQLFontWildcardNameMatchAttribute,
                                                      kQLFontDescriptorTextStyleAttribute,
                                                      kQLFontURLAttribute,
                                                      kQLFontTraitsAttribute,
                                                      kQLFontCharacterSetAttribute,
                                                      kQLFontLanguagesAttribute,
                                                      kQLFontDesignLanguagesAttribute,
                                                      kQLFontFormatAttribute,
                                                      kQLFontRegistrationScopeAttribute,
                                                      kQLFontPriorityAttribute,
                                                      kQLFontSearchDomainAttribute,
                                                      kQLFontEnabledAttribute,
                                                      kQLFontDownloadedAttribute,
                                                      kQLFontUserInstalledAttribute,
                                                      kQLFontDownloadableStubAttribute})
                                             .detach();
  return attributes;
}

const PLSet* GetMatchableNameAttributes() {
  static const PLSet* const attributes =
      PLSet::Make({kQLFontPostScriptNameAttribute, kQLFontNameAttribute, kQLFontDisplayNameAttribute,
                   kQLFontFamilyNameAttribute, kQLFontStyleNameAttribute, kQLFontDescriptorTextStyleAttribute,
                   kQLFontURLAttribute})
          .detach();
  return attributes;
}

bool IsSearchableAttribute(const PLString* attribute) {
  return attribute && GetMatchableAttributes()->contains(attribute);
}

// With the family as attribute, a request of family and size gives true, since a size selects
// nothing, and one of family and traits gives false. An empty request also gives true.
bool IsOnlySearchableAttributeInRequest(const PLDictionary* request, const PLString* attribute) {
  if (!IsSearchableAttribute(attribute)) return false;
  if (!request || !request->count()) return true;
  if (request->count() == 1) return request->contains(attribute);
  for (const auto& [key, value, hash] : request->entries()) {
    if (!PLEqual(key, attribute) && IsSearchableAttribute(PLCast<PLString>(key))) return false;
  }
  return true;
}

TPLRef<PLDictionary> CopyMandatoryMatchableRequest(const PLDictionary* request, const PLSet* mandatory) {
  if (!request) return nullptr;
  // An empty set means the same as null: everything that selects fonts stays.
  const bool all = !mandatory || !mandatory->count();
  TInlineVector<PLDictionary::Pair, 20> selecting;
  for (const auto& [key, value, hash] : request->entries()) {
    if (GetMatchableAttributes()->contains(key) && (all || mandatory->contains(key))) {
      selecting.emplace_back(key, value);
    }
  }
  return PLDictionary::Make(selecting);
}

// --- The registry

uint32_t RegistryOptions(uint32_t options) {
  struct Bits {
    uint32_t matching, registry;
  };
  constexpr Bits kBits[] = {
      {kQLMatchSystemFirst, kXTPreferSystemFonts},
      {kQLMatchNoDuplicates, kXTNoDuplicates},
      {kQLMatchPlainNames, kXTPlainNames},
      {kQLMatchDisabledToo, kXTDisabledToo},
  };
  // Hidden fonts are left out unless the request asks by name.
  uint32_t registry = options & kQLMatchNames ? 0 : uint32_t(kXTNoHiddenFonts);
  for (const Bits& bits : kBits) {
    if (options & bits.matching) registry |= bits.registry;
  }
  return registry;
}

TPLRef<PLDictionary> CopyXTypeRequestProperties(const PLDictionary* reducedRequest, uint32_t options,
                                                uint32_t& registryOptions) {
  auto properties = PLMake<PLMutableDictionary>(reducedRequest);
  const auto move = [&](const PLString* from, const PLString* to) {
    // Holds its own reference, since remove may drop the last one before set takes the value.
    const TPLRef<const PLObject> value(PLObjectOf(properties->value(from)));
    if (!value) return false;
    properties->remove(from);
    properties->set(to, value.get());
    return true;
  };
  move(kQLFontReferenceURLAttribute, kQLFontURLAttribute);
  // Has to come before the loop, which looks for names only under the name and family keys. The
  // PostScript name replaces a plain name when both are there.
  const bool hasPostScriptName = move(kQLFontPostScriptNameAttribute, kQLFontNameAttribute);
  bool hasName = false;
  for (const PLString* key : {kQLFontNameAttribute, kQLFontFamilyNameAttribute}) {
    const TPLRef<const PLObject> name(PLObjectOf(properties->value(key)));
    // Counts a name even when it is removed just below, so the registry is then not told to leave
    // out hidden fonts.
    hasName |= name != nullptr;
    if (!(options & (kMatchSystemUIRequest | kQLMatchNames)) &&
        TDescriptorSource::ShouldSubstituteInvisibleFontName(PLCast<PLString>(name.get()))) {
      properties->remove(key);
    }
  }
  registryOptions = RegistryOptions(hasName ? options | kQLMatchNames : options);
  if (hasPostScriptName) registryOptions |= kXTPostScriptNameOnly;
  return properties;
}

TPLRef<PLURL> CopyXTypeFontWithName(const PLString* name, uint32_t options, uint32_t lookup) {
  uint32_t registryOptions = RegistryOptions(options);
  if (lookup & kNameLookupPostScriptNameOnly) registryOptions |= kXTPostScriptNameOnly;
  // Holds only when system fonts are preferred and hidden names are not kept; with both flags the
  // masked value differs from the first alone. kQLMatchSystemFirst still prefers system fonts by
  // way of RegistryOptions.
  if ((lookup & (kNameLookupPreferSystemFonts | kNameLookupKeepHiddenNames)) ==
      kNameLookupPreferSystemFonts) {
    registryOptions |= kXTPreferSystemFonts;
  }
  return XTCopyFontWithName(name, kXTScopeAll, registryOptions);
}
