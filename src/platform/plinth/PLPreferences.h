// Settings of the user: a property list under $XDG_CONFIG_HOME/quillet/, read once.
#pragma once

#include "platform/plinth/PLObject.h"

TPLRef<const PLObject> PLPreferencesCopyValue(const PLString* key);  // null when it is not set
bool PLPreferencesGetBoolean(const PLString* key, bool otherwise = false);
void PLPreferencesSetValue(const PLString* key, PLTypeRef value);    // for this process; null removes
bool PLPreferencesStoreValue(const PLString* key, PLTypeRef value);  // also for those to come
