// Messages between the parts of one process, delivered at once on the poster's thread.
#pragma once

#include <plinth/PLBase.h>

using PLNotificationCallback = void (*)(void* observer, PLStringRef name, PLTypeRef object,
                                        PLDictionaryRef userInfo);

extern "C" {

// A null object observes the name for every object. A post that is under way on another thread can still
// reach an observer that was just removed.
PL_EXPORT void PLNotificationCenterAddObserver(void* observer, PLNotificationCallback callback,
                                               PLStringRef name, PLTypeRef object);
PL_EXPORT void PLNotificationCenterRemoveObserver(void* observer, PLStringRef name);  // null: every name
}
