// Messages between the parts of one process, delivered at once on the poster's thread.
#pragma once

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"

using PLNotificationCallback = void (*)(void* observer, const PLString* name, PLTypeRef object,
                                        const PLDictionary* userInfo);

// A null object observes the name for every object. A post that is under way on another thread can still
// reach an observer that was just removed.
void PLNotificationCenterAddObserver(void* observer, PLNotificationCallback callback, const PLString* name,
                                     PLTypeRef object);
void PLNotificationCenterRemoveObserver(void* observer, const PLString* name);  // null: every name
void PLNotificationCenterPost(const PLString* name, PLTypeRef object, const PLDictionary* userInfo);
