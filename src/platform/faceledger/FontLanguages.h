// Languages of font names: fontconfig writes "zh-tw" where the library has "zh-Hant".
#pragma once

#include <string>
#include <string_view>

#include "platform/faceledger/Face.h"

std::string FontconfigLanguage(std::string_view identifier);
std::string LanguageIdentifier(std::string_view fontconfigLanguage);

// The face's name in the first of the languages that it has one in.
std::optional<Face::Name> NameInLanguages(const Face& face, Face::NameKind kind,
                                          const std::vector<std::string>& languages);
