#include "platform/plinth/PLNumber.h"

#include <plinth/PLNumber.h>

PLTypeID PLNumberGetTypeID() { return PLNumber::kType.identifier(); }
PLNumberRef PLNumberCreateWithInteger(int64_t value) { return PLNumber::Make(value).detach(); }
PLNumberRef PLNumberCreateWithDouble(double value) { return PLNumber::Make(value).detach(); }
int64_t PLNumberGetInteger(PLNumberRef number) { return PLIntegerOf(number).value_or(0); }
double PLNumberGetDouble(PLNumberRef number) { return PLDoubleOf(number).value_or(0); }

PLTypeID PLBooleanGetTypeID() { return PLBoolean::kType.identifier(); }
bool PLBooleanGetValue(PLBooleanRef boolean) { return PLIsTrue(boolean); }
