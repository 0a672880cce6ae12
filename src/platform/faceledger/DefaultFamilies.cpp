// The default font families, for text that names none.

#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLPreferences.h"

namespace {

struct DefaultFamily {
  const PLString preference;
  GenericFamily generic;
};
constinit const DefaultFamily kDefaultFamilies[] = {
    {PLString(u"DefaultSansSerifFamily"), GenericFamily::SansSerif},
    {PLString(u"DefaultSerifFamily"), GenericFamily::Serif},
    {PLString(u"DefaultMonospacedFamily"), GenericFamily::Monospaced},
    {PLString(u"DefaultCursiveFamily"), GenericFamily::Cursive},
    {PLString(u"DefaultFantasyFamily"), GenericFamily::Fantasy}};

}  // namespace

std::string FaceTable::defaultFamily(XTDefaultFamily family) const {
  const auto& [preference, generic] = kDefaultFamilies[int(family)];
  const auto chosen = PLPreferencesCopyValue(&preference);
  const auto* name = PLCast<PLString>(chosen.get());
  if (name && hasFamily(name->utf8())) return name->utf8();
  // Fontconfig has no aliases for this one, and may take a font of dingbats.
  return family == XTDefaultFamily::Fantasy ? std::string() : genericFamily(generic);
}

bool FaceTable::isSerifFamily(const std::string& name) const {
  return IsSerifFamily(name.c_str(), fInstalled.configuration.get());
}

bool XTIsSerifFamily(const PLString* family) {
  return family && Registry::Shared().table()->isSerifFamily(family->utf8());
}

TPLRef<PLString> XTCopyDefaultFamilyName(XTDefaultFamily family) {
  const std::string name = Registry::Shared().table()->defaultFamily(family);
  return name.empty() ? nullptr : PLString::MakeUTF8(name);
}
