// What went wrong: a domain, a code in it, and texts for people.
#pragma once

#include <plinth/PLBase.h>

extern "C" {
PL_EXPORT PLTypeID PLErrorGetTypeID();
PL_EXPORT PLStringRef PLErrorGetDomain(PLErrorRef error);
PL_EXPORT PLIndex PLErrorGetCode(PLErrorRef error);
PL_EXPORT PLDictionaryRef PLErrorGetUserInfo(PLErrorRef error);

extern PL_EXPORT const PLStringRef kPLErrorDomainPOSIX;    // codes as in <cerrno>
extern PL_EXPORT const PLStringRef kPLErrorDomainGeneral;  // codes: 260 no such file, 514 invalid name

// Entries of the dictionary. The localized texts are in the user's language.
extern PL_EXPORT const PLStringRef kPLErrorDescriptionKey;
extern PL_EXPORT const PLStringRef kPLErrorLocalizedDescriptionKey;
extern PL_EXPORT const PLStringRef kPLErrorLocalizedFailureReasonKey;
extern PL_EXPORT const PLStringRef kPLErrorUnderlyingErrorKey;
}
