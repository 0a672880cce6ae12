// The fonts that every request sees: adds some, takes them away, and lists them.
#pragma once

#include <quillet/QLFont.h>
#include <quillet/QLFontManagerError.h>

#include <functional>

// Who sees a font: what the functions below take and give as a scope. Installed fonts count as persistent.
enum QLFontManagerScope : uint32_t {
  kQLFontManagerScopeNone = 0,  // only an answer: registering with it fails
  kQLFontManagerScopeProcess = 1,
  kQLFontManagerScopePersistent = 2,  // every program of the user, from now on
  kQLFontManagerScopeSession = 3,     // every program of the user, until the end of the session
};

// Called before the function returns with what went wrong, or with no errors. What it answers does not count.
using QLFontManagerHandler = std::function<bool(PLArrayRef errors, bool done)>;

extern "C" {
// --- Font files. Several that fail for the same reason share one error (QLFontManagerError.h), which the
// caller releases; pointers to errors may be null. `enabled` has no effect.

PL_EXPORT bool QLFontManagerRegisterFontsForURL(PLURLRef url, uint32_t scope, PLErrorRef* error);
PL_EXPORT bool QLFontManagerUnregisterFontsForURL(PLURLRef url, uint32_t scope, PLErrorRef* error);
// The others are registered all the same when some fail.
PL_EXPORT bool QLFontManagerRegisterFontsForURLs(PLArrayRef urls, uint32_t scope, PLArrayRef* errors);
PL_EXPORT bool QLFontManagerUnregisterFontsForURLs(PLArrayRef urls, uint32_t scope, PLArrayRef* errors);
PL_EXPORT void QLFontManagerRegisterFontURLs(PLArrayRef urls, uint32_t scope, bool enabled,
                                             const QLFontManagerHandler& handler);
PL_EXPORT void QLFontManagerUnregisterFontURLs(PLArrayRef urls, uint32_t scope,
                                               const QLFontManagerHandler& handler);
PL_EXPORT void QLFontManagerRegisterFontDescriptors(PLArrayRef descriptors, uint32_t scope, bool enabled,
                                                    const QLFontManagerHandler& handler);
PL_EXPORT void QLFontManagerUnregisterFontDescriptors(PLArrayRef descriptors, uint32_t scope,
                                                      const QLFontManagerHandler& handler);
// Fails always: programs have no catalogue of named assets here.
PL_EXPORT void QLFontManagerRegisterFontsWithAssetNames(PLArrayRef names, PLTypeRef bundle, uint32_t scope,
                                                        bool enabled, const QLFontManagerHandler& handler);
PL_EXPORT uint32_t QLFontManagerGetScopeForURL(PLURLRef url);
PL_EXPORT bool QLFontManagerIsSupportedFont(PLURLRef url);  // by the name of the file; no WOFF files

// --- Fonts in memory, for this process

PL_EXPORT bool QLFontManagerRegisterGraphicsFont(DRFontRef font, PLErrorRef* error);
PL_EXPORT bool QLFontManagerUnregisterGraphicsFont(DRFontRef font, PLErrorRef* error);
PL_EXPORT bool QLFontManagerRegisterFontForData(PLDataRef data, PLErrorRef* error);
PL_EXPORT bool QLFontManagerUnregisterFontForData(PLDataRef data, PLErrorRef* error);
PL_EXPORT bool _QLFontManagerUnregisterFontForData(PLDataRef data, PLErrorRef* error);

// --- Fonts that nobody else sees

PL_EXPORT PLArrayRef QLFontManagerCreateFontDescriptorsFromURL(PLURLRef url);  // null when it holds none
PL_EXPORT QLFontDescriptorRef QLFontManagerCreateFontDescriptorFromData(PLDataRef data);
// The same, for data from anywhere: it is checked first.
PL_EXPORT QLFontDescriptorRef QLFontManagerCreateMemorySafeFontDescriptorFromData(PLDataRef data);
PL_EXPORT PLArrayRef QLFontManagerCreateFontDescriptorsFromData(PLDataRef data);

// --- Switching fonts on and off

PL_EXPORT void QLFontManagerEnableFontDescriptors(PLArrayRef descriptors, bool enable);
PL_EXPORT void QLFontManagerEnableAllUserFonts(bool enable);
// Whether the fonts of the interface are listed among the others. They are not, until told so.
PL_EXPORT bool QLFontManagerSystemVisibleFontsEnabled();
PL_EXPORT void QLFontManagerEnableSystemVisibleFonts();
PL_EXPORT void _QLFontManagerDisableSystemVisibleFonts();
// Looks for fonts that others installed, removed, registered or switched off since.
PL_EXPORT void QLFontManagerInstalledFontsChanged();
// A number that is kept for a program among the user's settings. Nothing on this system heeds it.
PL_EXPORT void QLFontManagerSetAutoActivationSetting(PLStringRef bundleIdentifier, uint32_t setting);
PL_EXPORT uint32_t QLFontManagerGetAutoActivationSetting(PLStringRef bundleIdentifier);
// Always null: other processes do not ask for fonts here.
PL_EXPORT PLTypeRef QLFontManagerCreateFontRequestRunLoopSource(
    PLIndex order, const std::function<PLArrayRef(PLDictionaryRef attributes, int32_t process)>& callback);
PL_EXPORT bool QLFontManagerValidateFonts();  // always false: there is no validation service

// --- Lists. Null only where it says so.

PL_EXPORT PLArrayRef QLFontManagerCopyAvailableFontFamilyNames();
PL_EXPORT PLArrayRef QLFontManagerCopyAvailableFontFamilyNamesForLanguage(PLStringRef language);
PL_EXPORT PLArrayRef QLFontManagerCopyAvailablePostScriptNames();
PL_EXPORT PLArrayRef QLFontManagerCopyAvailableFontURLs();
PL_EXPORT PLArrayRef QLFontManagerCopyRegisteredFontDescriptors(uint32_t scope,
                                                                bool enabled);  // always empty
// Logs an error, and hands all descriptors back as unresolved.
PL_EXPORT void QLFontManagerRequestFonts(PLArrayRef descriptors,
                                         const std::function<void(PLArrayRef unresolved)>& completion);
PL_EXPORT PLCharacterSetRef _QLFontManagerGetCharacterCoverage();  // what the installed fonts can show

// For sorting: less than 0 when a comes first.
PL_EXPORT int QLFontManagerCompareFontFamilyNames(PLTypeRef a, PLTypeRef b, void* context);
PL_EXPORT int QLFontManagerCompareFontDescriptors(PLTypeRef a, PLTypeRef b, void* context);
PL_EXPORT int QLFontManagerCompareFontDescriptors2(PLTypeRef a, PLTypeRef b, void* context);

// Posted without an object when fonts came or went (see PLNotificationCenter.h).
extern PL_EXPORT const PLStringRef kQLFontManagerRegisteredFontsChangedNotification;
// Keys of its user info. Each has an array of strings, perhaps empty: the URLs of those fonts.
extern PL_EXPORT const PLStringRef kQLFontManagerAvailableFontURLsAddedKey;
extern PL_EXPORT const PLStringRef kQLFontManagerAvailableFontURLsRemovedKey;
}
