// The library's side of notifications: it posts them.
#pragma once

#include <plinth/PLNotificationCenter.h>

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"

void PLNotificationCenterPost(const PLString* name, PLTypeRef object, const PLDictionary* userInfo);
