// What the steps of matching share: the options of a request, and which of its attributes select fonts.
#pragma once

#include "discovery/TDescriptorSource.h"

constexpr uint32_t kMatchSystemUIRequest = kQLMatchSystemUI | kQLMatchSystemUICopy;
// What an answer takes over from its request.
constexpr uint32_t kMatchKept =
    kQLMatchNoActivation | kQLMatchSystemFirst | kQLMatchDisabledToo | kMatchSystemUIRequest;

// What a descriptor's options say to the requests that it makes.
uint32_t AsMatchingOptions(uint32_t descriptorOptions);

// --- Attributes that select fonts. All others only say how the font is to be used.
const PLSet* GetMatchableAttributes();
const PLSet* GetMatchableNameAttributes();
bool IsSearchableAttribute(const PLString* attribute);
// Whether nothing else in the request selects fonts.
bool IsOnlySearchableAttributeInRequest(const PLDictionary* request, const PLString* attribute);
// What of a request selects fonts, only by the mandatory attributes when some are given.
TPLRef<PLDictionary> CopyMandatoryMatchableRequest(const PLDictionary* request, const PLSet* mandatory);

// --- Questions to the registry of fonts
uint32_t RegistryOptions(uint32_t options);
TPLRef<PLDictionary> CopyXTypeRequestProperties(const PLDictionary* reducedRequest, uint32_t options,
                                                uint32_t& registryOptions);
TPLRef<PLURL> CopyXTypeFontWithName(const PLString* name, uint32_t options, uint32_t lookup);
