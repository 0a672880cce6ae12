// Hanging punctuation: the characters that may stand outside a margin.
#pragma once

#include "text/ImageBounds.h"

bool IsHangingCharacter(char32_t character, LeftOrRight margin);
