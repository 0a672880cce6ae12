// Formatting characters that layout keeps as glyphs, since fonts shape with them.
#pragma once

#include <functional>

bool IsVisibleFormatter(char32_t character);
// All but those that spell flags.
void ForEachVisibleFormatter(const std::function<void(char32_t character)>& visit);
