// What the steps of matching share: the options of a request, and which of its attributes select fonts.
#pragma once

#include "fontdiscovery/TDescriptorSource.h"

enum MatchingOptions : uint32_t {
  kMatchEnabledOnly = 0x1,
  kMatchNames = 0x2,        // the request names its font; else hidden fonts stay out
  kMatchSystemFirst = 0x4,  // the library's own fonts before others
  kMatchNoDuplicates = 0x8,
  kMatchNoSplicedFonts = 0x10,
  kMatchUncached = 0x20,
  kMatchPlainNames = 0x40,  // not the localized ones
  kMatchDisabledToo = 0x80,
  kMatchCarryAttributes = 0x100,  // those that select no font stand in the answers as well
  kMatchNoDownloads = 0x200,
  kMatchSystemUI = 0x400,
  kMatchStubsToo = 0x800,
  kMatchNoTailguard = 0x2000,
  kMatchOpticalSize = 0x8000,
  kMatchSystemUICopy = 0x10000,  // a copy of a descriptor of the user interface
  kMatchUnsorted = 0x20000,

  kMatchSystemUIRequest = kMatchSystemUI | kMatchSystemUICopy,
  kMatchKept = 0x10485,  // what an answer takes over from its request
};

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
