// The characters that a document's text keeps.
#pragma once

#include <string>
#include <string_view>

// Begins with a space, or with a control, which has no place in the text.
bool IsSpaceInDocument(std::u16string_view characters);
bool IsControlInDocument(char32_t character);

// In UTF-8, without what people don't type to search for it.
void AppendForDocument(std::u16string_view characters, std::string& text);
