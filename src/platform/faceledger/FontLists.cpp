// Lists of all fonts, by URL and by name.

#include <map>
#include <unordered_set>

#include "platform/faceledger/FontLanguages.h"
#include "platform/faceledger/Registry.h"

// Named instances have URLs of their own here, so this walks faces(), which opens the variable
// fonts.
TPLRef<PLArray> XTCopyAvailableFontURLs(uint32_t scopes, uint32_t options) {
  const auto table = Registry::Shared().table();
  const FaceFilter filter{scopes, options & ~kXTDisabledToo};  // disabled fonts are asked for by property
  auto urls = PLMake<PLMutableArray>();
  for (const KnownFace& known : table->faces()) {
    if (filter.admits(known)) urls->append(known.face->url());
  }
  return urls;
}

TPLRef<PLArray> XTCopyAvailableFontNames(uint32_t scopes, uint32_t options) {
  const auto table = Registry::Shared().table();
  const FaceFilter filter{scopes, options};
  // These views point into the faces of the table, so the table must be held until the end.
  std::unordered_set<std::string_view> seen;
  auto names = PLMake<PLMutableArray>();
  for (const KnownFace& known : table->faces()) {
    const std::string_view name = known.face->postScriptName();
    // The filter is asked first: a face that it rejects must not use up the name and hide a later
    // face that it admits.
    if (filter.admits(known) && seen.insert(name).second) names->append(PLString::MakeUTF8(name));
  }
  return names;
}

TPLRef<PLArray> XTCopyAvailableFamilyNames(uint32_t scopes, uint32_t options) {
  const auto table = Registry::Shared().table();
  const FaceFilter filter{scopes, options};
  std::unordered_set<std::string_view> available;
  for (const KnownFace& known : table->plainFaces()) {
    if (filter.admits(known)) available.insert(known.face->name(Face::NameKind::Family));
  }
  auto names = PLMake<PLMutableArray>();
  // The filter decides only which families belong; walking families() gives their sorted order and
  // lists each once.
  for (std::string_view family : table->families()) {
    if (available.contains(family)) names->append(PLString::MakeUTF8(family));
  }
  return names;
}

TPLRef<PLArray> XTCopyFamilyNamesForLanguage(const PLString* language, uint32_t scopes, uint32_t options) {
  if (!language) return XTCopyAvailableFamilyNames(scopes, options);
  const auto table = Registry::Shared().table();
  const FaceFilter filter{scopes, options};
  const std::vector<std::string> languages{language->utf8()};
  std::map<std::string_view, std::string_view> localNames;  // some of a family's faces may lack theirs
  for (const KnownFace& known : table->plainFaces()) {
    if (!filter.admits(known)) continue;
    const std::string_view family = known.face->name(Face::NameKind::Family);
    const auto local = NameInLanguages(*known.face, Face::NameKind::Family, languages);
    // A family starts under its default name, and any face with a local one replaces it. If only
    // the bold face of "Ming" has a Chinese name, the regular one enters "Ming" and the bold one
    // overwrites it, in whichever order they come.
    const auto [entry, isNew] = localNames.try_emplace(family, family);
    if (local) entry->second = local->text;
  }
  auto names = PLMake<PLMutableArray>();
  for (const auto& [family, name] : localNames) names->append(PLString::MakeUTF8(name));
  // The map is ordered by the bytes of the default names, which says nothing about the order of
  // the local ones.
  names->sort([](PLTypeRef a, PLTypeRef b) {
    return PLStringCompare(PLCast<PLString>(a), PLCast<PLString>(b), kFamilyNameOrder);
  });
  return names;
}
