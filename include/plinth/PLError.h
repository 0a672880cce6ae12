// What went wrong: a domain, a code in it, and texts for people.
#pragma once

#include <plinth/PLBase.h>

// The codes of kPLErrorDomainGeneral.
enum PLGeneralError : PLIndex { kPLErrorNoSuchFile = 260, kPLErrorInvalidFileName = 514 };

extern "C" {
PL_EXPORT PLTypeID PLErrorGetTypeID();
PL_EXPORT PLStringRef PLErrorGetDomain(PLErrorRef error);
PL_EXPORT PLIndex PLErrorGetCode(PLErrorRef error);
PL_EXPORT PLDictionaryRef PLErrorGetUserInfo(PLErrorRef error);

extern PL_EXPORT const PLStringRef kPLErrorDomainPOSIX;    // codes as in <cerrno>
extern PL_EXPORT const PLStringRef kPLErrorDomainGeneral;  // codes of PLGeneralError

// Entries of the user info: strings, the localized ones in the user's language, and another PLError.
extern PL_EXPORT const PLStringRef kPLErrorDescriptionKey;
extern PL_EXPORT const PLStringRef kPLErrorLocalizedDescriptionKey;
extern PL_EXPORT const PLStringRef kPLErrorLocalizedFailureReasonKey;
extern PL_EXPORT const PLStringRef kPLErrorUnderlyingErrorKey;
}
