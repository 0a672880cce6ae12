// The default font families, for text that names none.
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

const std::string& FaceTable::genericFamily(XTGenericFamily family) const {
  return *fGenericFamilies[size_t(family)].get([&] {
    return std::make_unique<const std::string>(
        FamilyFor(kGenericFamilies[size_t(family)].alias, fInstalled.configuration.get(), *fInstalled.faces));
  });
}

std::string FaceTable::defaultFamily(XTGenericFamily family) const {
  const auto chosen = PLPreferencesCopyValue(&kGenericFamilies[size_t(family)].preference);
  const auto* name = PLCast<PLString>(chosen.get());
  if (name && hasFamily(name->utf8())) return name->utf8();
  // Fontconfig has no aliases for this one, and may take a font of dingbats.
  return family == XTGenericFamily::Fantasy ? std::string() : genericFamily(family);
}

TPLRef<const PLArray> FaceTable::familiesLike(const PLString* name) const {
  if (const auto known = fFamiliesLike.value(name)) return PLShare(PLCast<PLArray>(known));
  auto families = PLMake<PLMutableArray>();
  for (const std::string& family : FamiliesLike(name->utf8().c_str(), fInstalled.configuration.get())) {
    if (family == "serif" || family == "monospace" || hasFamily(family))
      families->append(PLString::MakeUTF8(family).get());
  }
  fFamiliesLike.set(name, families.get());
  return families;
}

bool XTIsSerifFamily(const PLString* family) {
  return family && Registry::Shared().table()->familiesLike(family)->contains(PLSTR("serif"));
}

TPLRef<PLString> XTCopyFamilyInPlaceOf(const PLString* name) {
  const auto families = name ? Registry::Shared().table()->familiesLike(name) : nullptr;
  if (!families || !families->count()) return nullptr;
  const auto* family = families->at<PLString>(0);
  if (PLEqual(family, PLSTR("serif"))) return XTCopyDefaultFamilyName(XTGenericFamily::Serif);
  if (PLEqual(family, PLSTR("monospace"))) return XTCopyDefaultFamilyName(XTGenericFamily::Monospaced);
  return PLShare(family);
}

TPLRef<PLString> XTCopyDefaultFamilyName(XTGenericFamily family) {
  const std::string name = Registry::Shared().table()->defaultFamily(family);
  return name.empty() ? nullptr : PLString::MakeUTF8(name);
}
