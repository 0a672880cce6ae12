/*
 * Defines the error keys and domains and the behaviour of PLError. The constructor fixes the
 * domain and user info as immutable copies, and comparison and description rely on both being
 * settled then.
 */
#include "platform/plinth/PLError.h"

#include <system_error>

#include "platform/plinth/PLFormat.h"

PL_STRING_CONSTANT(kPLErrorDomainPOSIX, "PLErrorDomainPOSIX");
PL_STRING_CONSTANT(kPLErrorDomainGeneral, "PLErrorDomainGeneral");
PL_STRING_CONSTANT(kPLErrorDescriptionKey, "PLErrorDescription");
PL_STRING_CONSTANT(kPLErrorLocalizedDescriptionKey, "PLErrorLocalizedDescription");
PL_STRING_CONSTANT(kPLErrorLocalizedFailureReasonKey, "PLErrorLocalizedFailureReason");
PL_STRING_CONSTANT(kPLErrorUnderlyingErrorKey, "PLErrorUnderlyingError");

// Copying shields the error from later changes to mutable arguments. Missing user info becomes an
// empty dictionary, so describe can look things up without a null check.
PLError::PLError(const PLString* domain, PLIndex code, const PLDictionary* userInfo)
    : fDomain(PLStringImmutableCopy(domain)),
      fCode(code),
      fUserInfo(userInfo ? PLDictionaryImmutableCopy(userInfo) : PLDictionary::Make({})) {}

bool PLError::equal(const PLObject& other) const {
  const auto& error = static_cast<const PLError&>(other);
  return fCode == error.fCode && PLEqual(fDomain, error.fDomain) && PLEqual(fUserInfo, error.fUserInfo);
}

TPLRef<PLString> PLError::describe() const {
  // The localized description takes precedence over the plain one.
  for (const PLString* key : {kPLErrorLocalizedDescriptionKey, kPLErrorDescriptionKey}) {
    if (const auto* description = fUserInfo->value<PLString>(key)) {
      return PLFormat("%@ (%@ %ld)", description, fDomain.get(), fCode);
    }
  }
  // Here the code is an errno value, which the standard library can put into words: 2 gives "No
  // such file or directory (PLErrorDomainPOSIX 2)" on Linux.
  if (PLEqual(fDomain, kPLErrorDomainPOSIX)) {
    return PLFormat("%s (%@ %ld)", std::generic_category().message(int(fCode)).c_str(), fDomain.get(), fCode);
  }
  return PLFormat("%@ %ld", fDomain.get(), fCode);
}
