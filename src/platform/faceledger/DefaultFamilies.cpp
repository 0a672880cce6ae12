// The families that text has when it names none.

#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLPreferences.h"

namespace {

struct DefaultFamily {
  std::u16string_view preference;
  const char* generic;
};
constexpr DefaultFamily kDefaultFamilies[] = {{u"DefaultSansSerifFamily", "sans-serif"},
                                              {u"DefaultSerifFamily", "serif"},
                                              {u"DefaultMonospacedFamily", "monospace"}};

}  // namespace

TPLRef<PLString> XTCopyDefaultFamilyName(XTDefaultFamily family) {
  const auto& [preference, generic] = kDefaultFamilies[int(family)];
  const auto chosen = PLPreferencesCopyValue(PLString::Make(preference));
  if (const auto* name = PLCast<PLString>(chosen.get())) return PLShare(name);
  const auto table = Registry::Shared().table();
  const std::string name = table->genericFamily(generic);
  return name.empty() ? nullptr : PLString::MakeUTF8(name);
}
