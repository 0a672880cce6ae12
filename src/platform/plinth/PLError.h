// An error: a domain, a code in it, and descriptions.
#pragma once

#include <plinth/PLError.h>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"

// Has no setters, so an error stays as it was constructed. Equality takes in the code, the domain
// and the whole user info.
struct PLError final : PLTyped<PLError> {
  static constexpr PLType kType{"PLError"};

  PLError(const PLString* domain, PLIndex code, const PLDictionary* userInfo);

  // Borrowed, like the user info: valid as long as the error lives, so keep a reference to use it
  // longer.
  const PLString* domain() const { return fDomain; }
  PLIndex code() const { return fCode; }
  const PLDictionary* userInfo() const { return fUserInfo; }  // never null

  bool equal(const PLObject& other) const override;
  TPLRef<PLString> describe() const override;

 private:
  TPLRef<PLString> fDomain;
  PLIndex fCode;
  TPLRef<PLDictionary> fUserInfo;
};
