// What characters are to the shaping of their script.
#pragma once

#include <plinth/PLBase.h>

#include <functional>

// Whether the character opens something, such as a bracket, and so belongs to the text after it.
bool IsRightAssociative(char32_t character);
