#include "platform/plinth/PLPreferences.h"

#include <mutex>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/plinth/PLString.h"
#include "platform/system/Folders.h"

namespace {

struct Preferences {
  std::mutex lock;
  PLMutableDictionary values;
};

TPLRef<const PLObject> Stored() {
  const std::string folder = UserConfigFolder();
  return folder.empty() ? nullptr : PLPropertyListReadFile(folder + "/quillet/preferences.plist");
}

Preferences& Shared() {
  static Preferences& preferences = *new Preferences{{}, PLMutableDictionary(PLCast<PLDictionary>(Stored()))};
  return preferences;
}

}  // namespace

TPLRef<const PLObject> PLPreferencesCopyValue(const PLString* key) {
  Preferences& preferences = Shared();
  std::lock_guard lock(preferences.lock);
  return PLShare(PLObjectOf(preferences.values.value(key)));
}

bool PLPreferencesGetBoolean(const PLString* key, bool otherwise) {
  const std::optional<double> value = PLDoubleOf(PLPreferencesCopyValue(key));
  return value ? *value != 0 : otherwise;
}

void PLPreferencesSetValue(const PLString* key, PLTypeRef value) {
  Preferences& preferences = Shared();
  std::lock_guard lock(preferences.lock);
  if (value) {
    preferences.values.set(PLStringImmutableCopy(key), value);
  } else {
    preferences.values.remove(key);
  }
}
