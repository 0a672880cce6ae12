// Numbers and booleans, as attributes and options hold them.
#pragma once

#include <plinth/PLBase.h>

extern "C" {
PL_EXPORT PLTypeID PLNumberGetTypeID();
PL_EXPORT PLNumberRef PLNumberCreateWithInteger(int64_t value);
PL_EXPORT PLNumberRef PLNumberCreateWithDouble(double value);
PL_EXPORT int64_t PLNumberGetInteger(PLNumberRef number);  // a fraction is cut off
PL_EXPORT double PLNumberGetDouble(PLNumberRef number);

// The two booleans are kPLBooleanTrue and kPLBooleanFalse.
PL_EXPORT PLTypeID PLBooleanGetTypeID();
PL_EXPORT bool PLBooleanGetValue(PLBooleanRef boolean);
}
