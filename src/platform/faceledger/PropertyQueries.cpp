// The registry's property queries for given fonts.

#include "platform/faceledger/FontLanguages.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/faceledger/PropertyValues.h"
#include "platform/faceledger/Registry.h"

// The key under which XTCopyLocalizedNameForFonts puts its map of languages, next to the URLs in
// the same dictionary.
PL_STRING_CONSTANT(kXTFontPropertyForFontsLanguageMap, "XTFontPropertyForFontsLanguageMap");

namespace {

// Finds the one face that answers for a URL. For a bare file URL that is the first face of the
// file. The scopes are tested afterwards, so when that face is in none of them, no other face of
// the file is tried.
std::optional<KnownFace> FaceAt(const FaceTable& table, const PLURL* url, uint32_t scopes) {
  const FontLocation location = FontLocationOf(url);
  std::optional<KnownFace> face = table.at(location);
  if (location.postScriptName.empty()) {
    const auto faces = table.ofFile(location.file);
    if (!faces.empty()) face = faces.front();
  }
  return face && (face->scopes & scopes) ? face : std::nullopt;
}

TPLRef<PLDictionary> PropertiesOf(const KnownFace& known, const PLSet& keys) {
  auto properties = PLMake<PLMutableDictionary>();
  for (const auto& entry : keys.entries()) {
    const auto* key = PLCast<PLString>(entry.key.get());
    // Keys that are not strings, and properties the face has no value for, are left out without
    // notice.
    if (const auto value = key ? PropertyOf(known, key) : nullptr) properties->set(key, value);
  }
  // Null rather than an empty dictionary, so that ForEachFont leaves the font out of its answer.
  return properties->count() ? TPLRef<PLDictionary>(properties) : nullptr;
}

// A dictionary from each URL to what the function gives for its face, where it gives something.
template <class Value>
TPLRef<PLMutableDictionary> ForEachFont(const PLArray* urls, uint32_t scopes, const Value& value) {
  // One table serves the whole loop. It also keeps alive the faces that the KnownFace copies point
  // to.
  const auto table = Registry::Shared().table();
  auto values = PLMake<PLMutableDictionary>();
  for (PLIndex i = 0; urls && i < urls->count(); ++i) {
    const auto* url = urls->at<PLURL>(i);
    const auto known = FaceAt(*table, url, scopes);
    // An unknown font, one outside the scopes and one without a value all end the same way, with
    // no entry for the URL.
    if (const auto found = known ? value(*known, url) : nullptr) values->set(url, found);
  }
  return values;
}

// These three are the names that can be localized here; other keys, the PostScript name among
// them, give nothing.
std::optional<Face::NameKind> NameKindOf(const PLString* key) {
  if (PLEqual(key, kXTFontPropertyFamilyName)) return Face::NameKind::Family;
  if (PLEqual(key, kXTFontPropertySubfamilyName)) return Face::NameKind::Style;
  if (PLEqual(key, kXTFontPropertyFullName)) return Face::NameKind::Full;
  return std::nullopt;
}

}  // namespace

TPLRef<PLDictionary> XTCopyPropertyForFonts(const PLArray* urls, const PLString* key, uint32_t scopes) {
  return ForEachFont(urls, scopes, [&](const KnownFace& known, const PLURL*) {
    return key ? PropertyOf(known, key) : nullptr;
  });
}

TPLRef<PLDictionary> XTCopyPropertiesForFonts(const PLArray* urls, const PLSet* keys, uint32_t scopes) {
  return ForEachFont(urls, scopes, [&](const KnownFace& known, const PLURL*) {
    return keys ? PropertiesOf(known, *keys) : nullptr;
  });
}

TPLRef<PLDictionary> XTCopyPropertiesForFont(const PLURL* url, const PLSet* keys, uint32_t scopes) {
  const auto table = Registry::Shared().table();
  const auto known = FaceAt(*table, url, scopes);
  // Null stands for an unknown font, for missing keys and for keys without any value alike.
  return known && keys ? PropertiesOf(*known, *keys) : nullptr;
}

TPLRef<PLDictionary> XTCopyLocalizedNameForFonts(const PLString* key, const PLArray* urls,
                                                 const PLArray* languages, uint32_t scopes) {
  const auto kind = NameKindOf(key);
  // Returns before any font is looked at, so a key of the wrong kind gives null, while fonts
  // without names still give a dictionary.
  if (!kind) return nullptr;
  std::vector<std::string> wanted;
  for (PLIndex i = 0; languages && i < languages->count(); ++i) {
    if (const auto* language = languages->at<PLString>(i)) wanted.push_back(language->utf8());
  }
  // English comes after the caller's languages, and is the sole choice when none were given.
  wanted.push_back("en");

  auto languageMap = PLMake<PLMutableDictionary>();
  // Besides returning the name, this notes its language in languageMap, so both dictionaries have
  // the same URLs as keys.
  auto names = ForEachFont(urls, scopes, [&](const KnownFace& known, const PLURL* url) -> TPLRef<PLString> {
    auto name = NameInLanguages(*known.face, *kind, wanted);
    // When no wanted language has a name, the face's first one serves, whatever its language. The
    // map then tells the caller which it was.
    if (!name) name = known.face->name(*kind, 0);
    if (!name) return nullptr;
    languageMap->set(url, PLString::MakeUTF8(LanguageIdentifier(name->language)));
    return PLString::MakeUTF8(name->text);
  });
  // Added even when the map is empty. Whoever walks the answer must expect this one key that is
  // not a URL.
  names->set(kXTFontPropertyForFontsLanguageMap, languageMap);
  return names;
}
