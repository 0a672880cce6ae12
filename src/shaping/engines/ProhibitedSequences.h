// Vowels that would look like another letter: Indic text writes that letter, not the sequence.
#pragma once

// Whether the second character, a vowel sign, may not follow the first one. Sets `thirdDecides`, if given,
// where only the next character can tell.
bool IsProhibitedSequence(char32_t first, char32_t second, bool* thirdDecides = nullptr);
