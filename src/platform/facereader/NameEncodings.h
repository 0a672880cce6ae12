// The platforms, text encodings and language IDs of 'name' table records.
#pragma once

#include <string>

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLString.h"

enum class NamePlatform : uint16_t { Unicode = 0, Haldenware = 1, Windows = 3 };

bool CanDecodeName(NamePlatform platform, uint16_t encoding);
// Null when the text is empty or its encoding is unknown.
TPLRef<PLString> DecodeName(NamePlatform platform, uint16_t encoding, TableView text);

// "en", "zh-Hant", "pt-PT"; "" for an unknown language.
std::string LocaleOfName(NamePlatform platform, uint16_t language);
