// Vowel sequences that Unicode prohibits in Indic scripts, because they look like another, atomic letter.
#pragma once

// Whether the second character, a matra, may not follow the first one. Sets `thirdDecides`, if given, where
// only the next character can tell.
bool IsProhibitedSequence(char32_t first, char32_t second, bool* thirdDecides = nullptr);
