// XML property lists: strings, numbers, booleans, data, arrays and dictionaries.
#pragma once

#include <string>

#include "platform/plinth/PLData.h"
#include "platform/plinth/PLDictionary.h"

constexpr size_t kPLPropertyListDepth = 128;  // containers in containers, at most

// Null when the text is damaged, nested too deep or holds anything else. Nothing outside it is read.
TPLRef<const PLObject> PLPropertyListRead(std::span<const std::byte> text);
TPLRef<const PLObject> PLPropertyListReadFile(const std::string& path);

// Null when the object holds what a property list cannot.
TPLRef<PLData> PLPropertyListWrite(PLTypeRef object);
bool PLPropertyListWriteFile(PLTypeRef object, const std::string& path);  // whole or not at all
