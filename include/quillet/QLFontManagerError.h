// Why fonts could not be registered or unregistered (QLFontManager.h).
#pragma once

#include <plinth/PLError.h>

// The codes of kQLFontManagerErrorDomain. A null or empty argument gives EINVAL in kPLErrorDomainPOSIX.
enum QLFontManagerError : PLIndex {
  // For a graphics font or font data, which the user info has under "QLFailedDRFont" or "QLFailedFontData".
  kQLFontManagerErrorInMemoryFontFailed = -1,
  kQLFontManagerErrorFileMissing = 101,
  kQLFontManagerErrorNoAccess = 102,
  kQLFontManagerErrorNotAFont = 103,
  kQLFontManagerErrorDamagedFont = 104,
  kQLFontManagerErrorAlreadyRegistered = 105,  // in this scope; installed fonts are in the persistent one
  kQLFontManagerErrorSystemLimit = 106,        // the scope's list of registered fonts cannot be kept
  kQLFontManagerErrorNotRegistered = 201,
  kQLFontManagerErrorRequiredBySystem = 203,  // installed in a font folder, so it cannot be unregistered
  kQLFontManagerErrorNoFontFile = 303,        // the descriptor names none
  kQLFontManagerErrorNameTaken = 305,         // another font of this scope has the PostScript name
  kQLFontManagerErrorNoAssets = 500,          // from QLFontManagerRegisterFontsWithAssetNames

  // These belong to the domain, but registering fonts does not give them on this system. Downloads use
  // the numbers 301 to 303 in a sense of their own: see QLFontDownloadError.
  kQLFontManagerErrorInUse = 202,
  kQLFontManagerErrorProviderFailed = 301,
  kQLFontManagerErrorProviderNotEntitled = 302,
  kQLFontManagerErrorCancelled = 304,
  kQLFontManagerErrorLocationNotAllowed = 306,
};

extern "C" {
extern PL_EXPORT const PLStringRef kQLFontManagerErrorDomain;

// Keys of the user info: what the error is about. An error has at most one of them.
extern PL_EXPORT const PLStringRef kQLFontManagerErrorFontURLsKey;         // an array of URLs
extern PL_EXPORT const PLStringRef kQLFontManagerErrorFontDescriptorsKey;  // an array of descriptors
extern PL_EXPORT const PLStringRef kQLFontManagerErrorFontAssetNameKey;    // an array of strings
}
