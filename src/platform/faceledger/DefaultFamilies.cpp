// The families that text has when it names none.

#include "platform/faceledger/Registry.h"
#include "platform/plinth/PLPreferences.h"

TPLRef<PLString> XTCopyDefaultFamilyName(XTDefaultFamily family) {
  constexpr std::u16string_view kPreferences[] = {u"DefaultSansSerifFamily", u"DefaultSerifFamily",
                                                  u"DefaultMonospacedFamily"};
  const auto chosen = PLPreferencesCopyValue(PLString::Make(kPreferences[int(family)]));
  if (const auto* name = PLCast<PLString>(chosen.get())) return PLShare(name);
  const auto table = Registry::Shared().table();
  const std::string& name = table->defaultFamily(family);
  return name.empty() ? nullptr : PLString::MakeUTF8(name);
}
