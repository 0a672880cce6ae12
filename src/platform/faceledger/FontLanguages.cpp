/*
 * Translates language codes between fontconfig's form and the library's, and finds a face's name
 * in a list of preferred languages. Both the translation and the search fall back through Broader,
 * from a regional language to a more general one, until something fits or nothing broader is left.
 */
#include "platform/faceledger/FontLanguages.h"

namespace {

struct ChineseForm {
  std::string_view fontconfig, identifier;
};
// The first of equal ones is written.
constexpr ChineseForm kChineseForms[] = {
    {"zh-cn", "zh-Hans"}, {"zh-tw", "zh-Hant"},    {"zh-hk", "zh-HK"},     {"zh-mo", "zh-MO"},
    {"zh-sg", "zh-Hans"}, {"zh-hk", "zh-Hant-HK"}, {"zh-mo", "zh-Hant-MO"}};

// The language whose names serve next when there is none in this one; "" when none does.
std::string_view Broader(std::string_view identifier) {
  // Macau falls back by way of Hong Kong: "zh-MO", "zh-HK", "zh-Hant", then none. Other
  // identifiers lose their last part, so "pt-BR" becomes "pt" and then "".
  if (identifier == "zh-MO") return "zh-HK";
  if (identifier == "zh-HK") return "zh-Hant";
  if (identifier == "zh-Hans" || identifier == "zh-Hant") return {};
  const size_t end = identifier.rfind('-');
  return end == std::string_view::npos ? std::string_view() : identifier.substr(0, end);
}

}  // namespace

std::string FontconfigLanguage(std::string_view identifier) {
  // "zh-Hant-TW" is not in the table, but its broader "zh-Hant" is and gives "zh-tw". "de-AT"
  // finds nothing and comes back unchanged.
  for (std::string_view tag = identifier; !tag.empty(); tag = Broader(tag)) {
    for (const ChineseForm& form : kChineseForms) {
      if (form.identifier == tag) return std::string(form.fontconfig);
    }
  }
  return std::string(identifier);
}

std::string LanguageIdentifier(std::string_view fontconfigLanguage) {
  for (const ChineseForm& form : kChineseForms) {
    if (form.fontconfig == fontconfigLanguage) return std::string(form.identifier);
  }
  return std::string(fontconfigLanguage);
}

std::optional<Face::Name> NameInLanguages(const Face& face, Face::NameKind kind,
                                          const std::vector<std::string>& languages) {
  for (std::string_view language : languages) {
    for (; !language.empty(); language = Broader(language)) {
      for (int i = 0; const auto name = face.name(kind, i); ++i) {
        if (LanguageIdentifier(name->language) == language) return name;
      }
    }
  }
  return std::nullopt;
}
