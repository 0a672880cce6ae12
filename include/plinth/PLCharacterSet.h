// Sets of characters: what a font covers, say.
#pragma once

#include <plinth/PLBase.h>

extern "C" {
PL_EXPORT PLTypeID PLCharacterSetGetTypeID();
PL_EXPORT PLCharacterSetRef PLCharacterSetCreateWithRange(char32_t first, char32_t last);
PL_EXPORT PLCharacterSetRef PLCharacterSetCreateWithCharactersInString(PLStringRef string);
PL_EXPORT bool PLCharacterSetContains(PLCharacterSetRef set, char32_t character);
}
