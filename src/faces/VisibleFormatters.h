// Format characters, such as ZWJ, that layout keeps as glyphs because fonts shape with them.
#pragma once

#include <functional>

#include "platform/plinth/PLUnicode.h"

constexpr bool IsJoinControl(char32_t character) { return character == kZWNJ || character == kZWJ; }

bool IsVisibleFormatter(char32_t character);
// All but the tag characters of emoji flags.
void ForEachVisibleFormatter(const std::function<void(char32_t character)>& visit);
