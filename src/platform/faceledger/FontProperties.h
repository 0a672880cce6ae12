// The keys of font properties. They are the texts of the font descriptors' attributes, so that an
// answer of the registry can be used as attributes as it stands.
#pragma once

#include <quillet/QLFontTraits.h>

#include "platform/plinth/PLString.h"

extern const PLStringRef kXTFontPropertyName;  // the PostScript name
extern const PLStringRef kXTFontPropertyFullName;
extern const PLStringRef kXTFontPropertyFamilyName;
extern const PLStringRef kXTFontPropertySubfamilyName;  // the style
extern const PLStringRef kXTFontPropertyURL;
extern const PLStringRef kXTFontPropertyFormat;  // 1 to 5, and 6 for spliced fonts
extern const PLStringRef kXTFontPropertyScope;   // an XTScope
extern const PLStringRef kXTFontPropertyEnabled;
extern const PLStringRef kXTFontPropertyUserInstalled;
extern const PLStringRef kXTFontPropertyPriority;
extern const PLStringRef kXTFontPropertyDomain;
extern const PLStringRef kXTFontPropertyDownloadable;
extern const PLStringRef kXTFontPropertyDownloaded;
extern const PLStringRef kXTFontPropertyDownloadableStub;
extern const PLStringRef kXTFontPropertyTraits;
extern const PLStringRef kXTFontPropertyCharacterSet;
extern const PLStringRef kXTFontPropertySupportedLanguages;
extern const PLStringRef kXTFontPropertyDesignLanguages;
extern const PLStringRef kXTFontPropertyStringEncoding;
extern const PLStringRef kXTFontPropertyIgnoreScriptAnalysis;
extern const PLStringRef kXTFontPropertyNameAliases;

// The axes of a variable font, each a dictionary, and where a face or named instance stands on them.
extern const PLStringRef kXTFontPropertyVariationAxes;
extern const PLStringRef kXTFontPropertyVariations;  // axis tag to value
extern const PLStringRef kXTVariationAxisIdentifierKey;
extern const PLStringRef kXTVariationAxisMinimumValueKey;
extern const PLStringRef kXTVariationAxisMaximumValueKey;
extern const PLStringRef kXTVariationAxisDefaultValueKey;
extern const PLStringRef kXTVariationAxisNameKey;
extern const PLStringRef kXTVariationAxisHiddenKey;

// The keys of the traits, with QLFontSymbolicTraits under the first.
extern const PLStringRef kXTSymbolicTrait, kXTWeightTrait, kXTWidthTrait, kXTSlantTrait;

// What the registry knows of a static face's style without opening it: less than its traits, but mostly
// enough to put a family in order. A dictionary of the symbolic traits for slant, spacing and colour, and of
// the two classes of 'OS/2'.
extern const PLStringRef kXTFontPropertyListedStyle;
extern const PLStringRef kXTWeightClass, kXTWidthClass;

extern const PLStringRef kXTFontPropertyFlags;
enum XTFontFlags : uint32_t {
  kXTFontDisabled = 0x1,
  kXTFontFromMaker = 0x8,  // one that the library itself counts on by a name of its own
  kXTFontHidden = 0x40,
  kXTFontLastResort = 0x1000,
  kXTFontDownloadable = 0x10000,  // an asset that can be fetched, or was
  kXTFontDownloaded = 0x20000,
};
