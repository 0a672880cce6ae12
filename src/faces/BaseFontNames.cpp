// The names of a face. Whatever is found stays in the face's attribute cache.
#include <quillet/QLFont.h>

#include "core/Collections.h"
#include "core/TInlineVector.h"
#include "core/locale/Languages.h"
#include "faces/FontAttributes.h"
#include "faces/FontNameTable.h"
#include "faces/TBaseFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/plinth/PLLocale.h"

namespace {

// Null for names that the registry does not know.
const PLString* RegistryPropertyOf(const PLString* nameKey) {
  if (PLEqual(nameKey, kQLFontFamilyNameKey)) return kXTFontPropertyFamilyName;
  if (PLEqual(nameKey, kQLFontFullNameKey)) return kXTFontPropertyFullName;
  if (PLEqual(nameKey, kQLFontSubFamilyNameKey)) return kXTFontPropertySubfamilyName;
  return nullptr;
}

const PLString* WithoutSynthetic(const PLString* nameKey) {
  if (PLEqual(nameKey, kQLFontSyntheticNameKey)) return kQLFontPostScriptNameKey;
  return PLEqual(nameKey, kQLFontSyntheticFamilyNameKey) ? kQLFontFamilyNameKey : nameKey;
}

// --- Localized names in the attribute cache

// Names are kept also where the user has no language, as in the C locale.
TPLRef<PLString> LanguageOfKeptNames() {
  const auto preferred = CopyPreferredLanguage();
  return preferred ? preferred : PLShare(PLSTR("en"));
}

// Good as long as the user's first language is still the one that it was looked for in.
LocalizedName KnownLocalizedName(const TBaseFont& font, const PLString* nameKey) {
  const auto names = font.Attributes().Copy(kQLFontLocalizedNamesAttribute);
  const auto* known = PLCast<PLDictionary>(names);
  const auto* name = known ? known->value<PLString>(nameKey) : nullptr;
  if (!name) return {};
  const auto languageIn = [&](const PLString* map) {
    const auto* languages = known->value<PLDictionary>(map);
    return languages ? languages->value<PLString>(nameKey) : nullptr;
  };
  const PLString* lookedForIn = languageIn(kQLFontLocalizedLanguageMapAttribute);
  if (!lookedForIn || !PLEqual(lookedForIn, LanguageOfKeptNames())) return {};
  return {PLShare(name), PLShare(languageIn(kQLFontLocalizedActualLanguageMapAttribute))};
}

void KeepLocalizedName(const TBaseFont& font, const PLString* nameKey, const LocalizedName& name) {
  const auto preferred = LanguageOfKeptNames();
  font.Attributes().Access([&](PLMutableDictionary& attributes) {
    auto names = PLMake<PLMutableDictionary>(attributes.value<PLDictionary>(kQLFontLocalizedNamesAttribute));
    const auto setLanguage = [&](const PLString* map, const PLString* language) {
      auto languages = PLMake<PLMutableDictionary>(names->value<PLDictionary>(map));
      if (language) {
        languages->set(nameKey, language);
      } else {
        languages->remove(nameKey);
      }
      names->set(map, languages);
    };
    names->set(nameKey, name.text);
    setLanguage(kQLFontLocalizedLanguageMapAttribute, preferred);
    setLanguage(kQLFontLocalizedActualLanguageMapAttribute, name.language);
    attributes.set(kQLFontLocalizedNamesAttribute, names);
  });
}

// --- Localized names from the registry

LocalizedName RegisteredName(const PLURL* url, const PLString* property, const PLArray* languages) {
  const auto names = XTCopyLocalizedNameForFonts(property, PLArray::Make({url}), languages, kXTScopeAll);
  const auto* name = names ? names->value<PLString>(url) : nullptr;
  if (!name) return {};
  const auto* nameLanguages = names->value<PLDictionary>(kXTFontPropertyForFontsLanguageMap);
  return {PLShare(name), PLShare(nameLanguages ? nameLanguages->value<PLString>(url) : nullptr)};
}

// Spliced fonts and their components are named by the library itself.
bool IsNamedByTheLibrary(const TBaseFont& font) { return font.IsSpliced() || font.IsComponent(); }

// The font's own name in a lesser language against the library's translation into a better one.
LocalizedName TranslateRegisteredName(const TBaseFont& font, const PLString* nameKey, LocalizedName name,
                                      const PLArray& languages) {
  TPLRef<PLString> english = name.text;
  if (!PLEqual(name.language, PLSTR("en"))) {
    const auto registered =
        RegisteredName(font.CopyFontURL(), RegistryPropertyOf(nameKey), PLArray::Make({PLSTR("en")}));
    english = PLEqual(registered.language, PLSTR("en")) ? registered.text : font.CopyName(nameKey);
  }
  auto translated = CopyLocalizedFontNameFromResources(english, FontNameCodeForKey(nameKey), &languages);
  const bool isBetter =
      translated.language && IsNearerLanguage(translated.language, name.language, languages);
  return isBetter ? translated : name;
}

LocalizedName FindLocalizedName(const TBaseFont& font, const PLString* nameKey, const PLArray& languages) {
  const int code = FontNameCodeForKey(nameKey);
  const PLString* property = RegistryPropertyOf(nameKey);
  if (property && font.IsRegistered() && !font.SkipMetadata()) {
    auto name = RegisteredName(font.CopyFontURL(), property, &languages);
    const bool isInFirstLanguage = languages.count() && PLEqual(languages.at(0), name.language);
    if (name.text && !isInFirstLanguage && (code == kFRStyleName || IsNamedByTheLibrary(font))) {
      name = TranslateRegisteredName(font, nameKey, std::move(name), languages);
    }
    if (name.text) return name;
  }
  return CopyLocalizedFontNameInternal(font.GetGraphicsFontForNames(), nullptr, code, &languages);
}

}  // namespace

TPLRef<PLString> TBaseFont::CopyName(const PLString* nameKey) const {
  if (!nameKey) return nullptr;
  if (auto known = fAttributes.CopyName(nameKey)) return known;
  const PLString* key = WithoutSynthetic(nameKey);
  if (fPostScriptName && PLEqual(key, kQLFontPostScriptNameKey)) return fPostScriptName;

  TPLRef<const PLObject> found;
  if (const PLString* property = SkipMetadata() ? nullptr : RegistryPropertyOf(key))
    found = CopyXTPropertyValue(property);
  auto name = PLShare(PLCast<PLString>(found));
  if (!name) name = CopyFontNameInternal(GetGraphicsFontForNames(), nullptr, FontNameCodeForKey(key));
  if (name) fAttributes.SetName(key, name);
  return name;
}

TPLRef<PLString> TBaseFont::CopyLocalizedName(const PLString* nameKey, const PLArray* languages,
                                              TPLRef<PLString>* language) const {
  const bool isForUser = !languages || languages->count() == 0;
  LocalizedName name;
  if (isForUser) name = KnownLocalizedName(*this, nameKey);
  if (!name.text) {
    const auto wanted =
        CreateNormalizedLanguages(isForUser ? PLLocaleCopyPreferredLanguages() : PLShare(languages));
    name = FindLocalizedName(*this, nameKey, *wanted);
    if (isForUser && name.text) KeepLocalizedName(*this, nameKey, name);
  }
  if (language) *language = std::move(name.language);
  return std::move(name.text);
}
