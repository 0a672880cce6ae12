// Lists of all fonts, by URL and by name.

#include <algorithm>
#include <unordered_set>

#include "platform/faceledger/FontLanguages.h"
#include "platform/faceledger/Registry.h"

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
  std::unordered_set<std::string_view> seen;
  auto names = PLMake<PLMutableArray>();
  for (const KnownFace& known : table->faces()) {
    const std::string_view name = known.face->postScriptName();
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
  std::unordered_set<std::string_view> seen;
  auto names = PLMake<PLMutableArray>();
  for (const KnownFace& known : table->plainFaces()) {
    if (!filter.admits(known)) continue;
    const auto local = NameInLanguages(*known.face, Face::NameKind::Family, languages);
    const std::string_view name = local ? local->text : known.face->name(Face::NameKind::Family);
    if (!name.empty() && seen.insert(name).second) names->append(PLString::MakeUTF8(name));
  }
  names->sort([](PLTypeRef a, PLTypeRef b) {
    return PLStringCompare(PLCast<PLString>(a), PLCast<PLString>(b), kFamilyNameOrder);
  });
  return names;
}
