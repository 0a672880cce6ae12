// The registry of fonts: which are installed or registered, and what they are called.
//
// A face, and each named instance of a variable font, has one URL. Properties have the keys of
// font descriptors.
#pragma once

#include <quillet/QLFontManagerError.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLError.h"
#include "platform/plinth/PLURL.h"

enum XTScope : uint32_t { kXTScopeProcess = 1, kXTScopeUser = 2, kXTScopeSession = 4, kXTScopeAll = 7 };

enum XTOptions : uint32_t {
  kXTPreferSystemFonts = 0x1,
  kXTNoDuplicates = 0x2,
  kXTNoHiddenFonts = 0x4,
  kXTPostScriptNameOnly = 0x8,
  kXTDisabledToo = 0x20,
  kXTPlainNames = 0x40,   // not by names in other languages than English, where there are English ones
  kXTForText = 0x100000,  // no colour emoji font
};

constexpr QLFontManagerError kXTNoError{};
extern const PLStringRef kXTErrorDomain;

// Folders that are searched in place of the system's; empty restores those. For tests: each of their
// fonts is opened.
void XTSetFontFolders(std::vector<std::string> folders);

TPLRef<PLURL> XTCopyFontWithName(const PLString* name, uint32_t scopes, uint32_t options);
// Whether the PostScript name is that of the installed font which the emoji font's names stand for.
bool XTIsColorEmojiFont(const PLString* name);
TPLRef<PLArray> XTCopyFontsWithProperties(const PLDictionary* properties, uint32_t scopes, uint32_t options);
TPLRef<PLArray> XTCopyAvailableFontURLs(uint32_t scopes, uint32_t options);
TPLRef<PLURL> XTCopyFontForCharacter(char32_t character, uint32_t scopes, uint32_t options);

// The families for text that names none: as set in the preferences "DefaultSansSerifFamily",
// "DefaultSerifFamily" and so on, else what fontconfig gives. Null without fonts, and for a fantasy
// family that is not set.
enum class XTGenericFamily { SansSerif, Serif, Monospaced, Cursive, Fantasy, Emoji };
TPLRef<PLString> XTCopyDefaultFamilyName(XTGenericFamily family);
bool XTIsSerifFamily(const PLString* family);  // by fontconfig's rules
// What the same rules put in place of a family that is not installed: one with the same metrics, or else the
// default family with serifs or of fixed width. Null for all others.
TPLRef<PLString> XTCopyFamilyInPlaceOf(const PLString* name);

TPLRef<PLArray> XTCopyAvailableFamilyNames(uint32_t scopes, uint32_t options);
// In that language where a family has such a name.
TPLRef<PLArray> XTCopyFamilyNamesForLanguage(const PLString* language, uint32_t scopes, uint32_t options);
TPLRef<PLArray> XTCopyAvailableFontNames(uint32_t scopes, uint32_t options);

// URL to value, and URL to dictionary. Fonts of which nothing is known are left out.
TPLRef<PLDictionary> XTCopyPropertyForFonts(const PLArray* urls, const PLString* key, uint32_t scopes);
TPLRef<PLDictionary> XTCopyPropertiesForFonts(const PLArray* urls, const PLSet* keys, uint32_t scopes);
TPLRef<PLDictionary> XTCopyPropertiesForFont(const PLURL* url, const PLSet* keys, uint32_t scopes);
// URL to name, and under kXTFontPropertyForFontsLanguageMap URL to the language of that name.
TPLRef<PLDictionary> XTCopyLocalizedNameForFonts(const PLString* key, const PLArray* urls,
                                                 const PLArray* languages, uint32_t scopes);
extern const PLStringRef kXTFontPropertyForFontsLanguageMap;

struct XTFailure {
  TPLRef<PLURL> url;
  TPLRef<PLError> error;
};
// A URL without a face's name stands for the whole file. True when every font was taken or given back;
// otherwise the failures tell which were not, and why.
bool XTRegisterFonts(const PLArray* urls, uint32_t scope, std::vector<XTFailure>* failures);
bool XTUnregisterFonts(const PLArray* urls, uint32_t scope, std::vector<XTFailure>* failures);
bool XTRegisterDataFont(const PLData* data);
bool XTUnregisterDataFont(const PLData* data);
TPLRef<PLURL> XTCopyFontURLForDataFont(const PLData* data);  // null when the data is not registered
void XTEnableFonts(const PLArray* urls);
void XTDisableFonts(const PLArray* urls);
void XTEnableUserFaceLedger(bool enabled);
void XTRefreshFonts();  // brings in the fonts that were installed, registered or switched off elsewhere
uint32_t XTGetScopeForFont(const PLURL* url);
// Whether fonts may be switched on when that program asks for them: kept, though nothing here does so.
void XTSetAutoActivationSetting(const PLString* bundleIdentifier, uint32_t setting);
uint32_t XTGetAutoActivationSetting(const PLString* bundleIdentifier);

uint32_t XTFontGetFontToken(const PLURL* url);  // a number that stays the font's own; 0: none
TPLRef<PLURL> XTCopyFontURLWithFontToken(uint32_t token);

// Called after each change, outside the registry's lock, with the URL texts of fonts gone and come.
using XTFontsChangedCallback = void (*)(const PLArray* removed, const PLArray* added);
void XTSetFrameworkFontChangedCallback(XTFontsChangedCallback callback);
extern const PLStringRef kXTFontChangedNotification;

// How two values of such a property match is known to the layer above, which sets this once.
using XTPropertyMatcher = bool (*)(const PLURL* url, const PLString* key, PLTypeRef value);
void XTSetPropertyMatcher(XTPropertyMatcher matcher);
