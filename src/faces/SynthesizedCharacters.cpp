/*
 * Widens a character set by characters for which it already holds a substitute; a second
 * substitute of 0 is never looked up.
 */
#include "faces/SynthesizedCharacters.h"

void AddSynthesizedCharactersToCharacterSet(PLMutableCharacterSet& characters) {
  for (const auto& [character, substitutes] : kSynthesizedCharacters) {
    const bool hasSubstitute =
        characters.contains(substitutes[0]) || (substitutes[1] && characters.contains(substitutes[1]));
    if (hasSubstitute) characters.addRange(character, character);
  }
}
