// The default font families, for text that names none.
#include <algorithm>

#include "platform/faceledger/CharacterSearch.h"
#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLPreferences.h"

namespace {

// By XTGenericFamily.
constinit const struct {
  const char* alias;  // fontconfig's
  PLString preference;
} kGenericFamilies[] = {{"sans-serif", PLString(u"DefaultSansSerifFamily")},
                        {"serif", PLString(u"DefaultSerifFamily")},
                        {"monospace", PLString(u"DefaultMonospacedFamily")},
                        {"cursive", PLString(u"DefaultCursiveFamily")},
                        {"fantasy", PLString(u"DefaultFantasyFamily")},
                        {"emoji", PLString(u"")}};  // there is no preference for it

}  // namespace

// Fonts that a program registers don't change the default ones, unless there are no others.
std::string FaceTable::familyFor(const char* name) const {
  std::vector<FcPattern*> records;
  for (const auto& face : fInstalled.faces->faces()) records.push_back(face->record());
  if (!hasInstalledFaces())
    for (const KnownFace& known : fPlain) records.push_back(known.face->record());
  return FamilyFor(name, fInstalled.configuration.get(), std::move(records));
}

const std::string& FaceTable::genericFamily(XTGenericFamily family) const {
  return *fGenericFamilies[size_t(family)].get(
      [&] { return std::make_unique<const std::string>(familyFor(kGenericFamilies[size_t(family)].alias)); });
}

std::string FaceTable::defaultFamily(XTGenericFamily family) const {
  const auto chosen = PLPreferencesCopyValue(&kGenericFamilies[size_t(family)].preference);
  const auto* name = PLCast<PLString>(chosen.get());
  if (name && hasFamily(name->utf8())) return name->utf8();
  // Fontconfig has no aliases for this one, and may take a font of dingbats.
  return family == XTGenericFamily::Fantasy ? std::string() : genericFamily(family);
}

TPLRef<PLString> FaceTable::familyInPlaceOf(const PLString* name) const {
  if (const auto known = fFamiliesInPlace.value(name)) return PLShare(PLCast<PLString>(known));
  const std::string text = name->utf8();
  const auto named = FamiliesLike(text.c_str(), fInstalled.configuration.get());
  std::string family = familyFor(text.c_str());
  const auto names = [&](std::string_view other) { return std::ranges::find(named, other) != named.end(); };
  // What it prefers for "fantasy" and "emoji" has dingbats or pictures in place of letters.
  const auto hasNoLetters = [&](XTGenericFamily generic) {
    return names(kGenericFamilies[size_t(generic)].alias) && family == genericFamily(generic);
  };
  // Without any of those that its rules name, fontconfig takes the first font that there is.
  if (!named.empty() &&
      (!names(family) || hasNoLetters(XTGenericFamily::Fantasy) || hasNoLetters(XTGenericFamily::Emoji)))
    family = named.back();
  auto result = PLString::MakeUTF8(family);
  fFamiliesInPlace.set(name, result.get());
  return result;
}

bool FaceTable::isSerifFamily(const std::string& name) const {
  const auto named = FamiliesLike(name.c_str(), fInstalled.configuration.get());
  return !named.empty() && named.back() == "serif";
}

bool XTIsSerifFamily(const PLString* family) {
  return family && Registry::Shared().table()->isSerifFamily(family->utf8());
}

TPLRef<PLString> XTCopyFamilyInPlaceOf(const PLString* name) {
  if (!name) return nullptr;
  const auto table = Registry::Shared().table();
  auto family = table->familyInPlaceOf(name);
  const std::string text = family->utf8();
  const auto isDefault = [&](XTGenericFamily generic) {  // for which the user may have chosen another
    return text == kGenericFamilies[size_t(generic)].alias || text == table->genericFamily(generic);
  };
  if (isDefault(XTGenericFamily::SansSerif)) return nullptr;
  for (const auto generic : {XTGenericFamily::Serif, XTGenericFamily::Monospaced})
    if (isDefault(generic)) return XTCopyDefaultFamilyName(generic);
  return family;
}

TPLRef<PLString> XTCopyDefaultFamilyName(XTGenericFamily family) {
  const std::string name = Registry::Shared().table()->defaultFamily(family);
  return name.empty() ? nullptr : PLString::MakeUTF8(name);
}
