/*
 * Serves settings from a dictionary in memory that is filled from the user's file on first use.
 * Setting a value changes that dictionary alone, while storing one also updates the file. One lock
 * guards the dictionary.
 */
#include "platform/plinth/PLPreferences.h"

#include <mutex>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLStoredList.h"
#include "platform/plinth/PLString.h"
#include "platform/system/Folders.h"

namespace {

struct Preferences {
  std::mutex lock;
  PLMutableDictionary values;
};

// Empty when there is no place for it.
std::string PathOfPreferences() {
  const std::string folder = UserConfigFolder();
  return folder.empty() ? folder : folder + "/quillet/preferences.plist";
}

TPLRef<PLDictionary> Stored() {
  const std::string path = PathOfPreferences();
  return path.empty() ? nullptr : PLStoredListRead(path);
}

void Set(PLMutableDictionary& values, const PLString* key, PLTypeRef value) {
  if (value) {
    values.set(PLStringImmutableCopy(key), value);
  } else {
    values.remove(key);
  }
}

// The file is read here once, so changes that others make to it later are not seen.
Preferences& Shared() {
  static Preferences& preferences = *new Preferences{{}, PLMutableDictionary(Stored())};
  return preferences;
}

}  // namespace

TPLRef<const PLObject> PLPreferencesCopyValue(const PLString* key) {
  Preferences& preferences = Shared();
  std::lock_guard lock(preferences.lock);
  // The reference is taken under the lock, before another thread can replace the value.
  return PLShare(PLObjectOf(preferences.values.value(key)));
}

bool PLPreferencesGetBoolean(const PLString* key, bool otherwise) {
  // A value that is neither number nor boolean counts as not set.
  const std::optional<double> value = PLDoubleOf(PLPreferencesCopyValue(key));
  return value ? *value != 0 : otherwise;
}

void PLPreferencesSetValue(const PLString* key, PLTypeRef value) {
  Preferences& preferences = Shared();
  std::lock_guard lock(preferences.lock);
  Set(preferences.values, key, value);
}

bool PLPreferencesStoreValue(const PLString* key, PLTypeRef value) {
  PLPreferencesSetValue(key, value);
  const std::string path = PathOfPreferences();
  // Applies this one key to the stored values, so what was merely set for this process does not
  // reach the file. Without a config folder the result is false, though the value already holds in
  // memory.
  return !path.empty() && PLStoredListUpdate(path, [&](const PLDictionary& stored) -> TPLRef<PLDictionary> {
    auto values = PLMake<PLMutableDictionary>(&stored);
    Set(*values, key, value);
    return values;
  });
}
