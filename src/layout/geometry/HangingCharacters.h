// Punctuation so light that a margin looks straighter when it stands outside.
#pragma once

#include "layout/geometry/ImageBounds.h"

bool IsHangingCharacter(char32_t character, LeftOrRight margin);
