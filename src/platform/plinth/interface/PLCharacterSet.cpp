/*
 * Creates character sets from a range or a string's characters and tests membership. Created sets
 * are detached, so the caller must release them.
 */
#include "platform/plinth/PLCharacterSet.h"

#include <plinth/PLCharacterSet.h>

#include "platform/plinth/PLString.h"

PLTypeID PLCharacterSetGetTypeID() { return PLCharacterSet::kType.identifier(); }

PLCharacterSetRef PLCharacterSetCreateWithRange(char32_t first, char32_t last) {
  return PLCharacterSet::MakeRange(first, last).detach();
}

PLCharacterSetRef PLCharacterSetCreateWithCharactersInString(PLStringRef string) {
  // The cast guards the read of the string's units; anything else gives null.
  return PLCast<PLString>(string) ? PLCharacterSet::MakeCharacters(string->view()).detach() : nullptr;
}

bool PLCharacterSetContains(PLCharacterSetRef set, char32_t character) {
  return PLCast<PLCharacterSet>(set) && set->contains(character);
}
