// The families that text has when it names none.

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

TPLRef<PLString> XTCopyDefaultFamilyName(XTDefaultFamily family) {
  const auto& [preference, generic] = kDefaultFamilies[int(family)];
  const auto chosen = PLPreferencesCopyValue(&preference);
  if (const auto* name = PLCast<PLString>(chosen.get())) return PLShare(name);
  const auto table = Registry::Shared().table();
  const std::string& name = table->genericFamily(generic);
  return name.empty() ? nullptr : PLString::MakeUTF8(name);
}
