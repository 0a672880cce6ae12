// Character properties for script itemization and for the script engines.
#pragma once

#include <plinth/PLBase.h>

#include <functional>

// Whether the character opens something, such as a bracket, and so belongs to the text after it.
bool IsRightAssociative(char32_t character);

// A class in the terms of the engine that shapes the character's script. 0 for most others.
uint32_t GetCharacterClass(char32_t character);

// Visits all characters that have an engine of their own, but those of the Indic scripts.
void EnumerateScriptRanges(const std::function<void(uint32_t scriptTag, PLRange characters)>& visit);
