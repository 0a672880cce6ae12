#include "platform/plinth/PLError.h"

PLTypeID PLErrorGetTypeID() { return PLError::kType.identifier(); }
PLStringRef PLErrorGetDomain(PLErrorRef error) { return PLCast<PLError>(error) ? error->domain() : nullptr; }
PLIndex PLErrorGetCode(PLErrorRef error) { return PLCast<PLError>(error) ? error->code() : 0; }
PLDictionaryRef PLErrorGetUserInfo(PLErrorRef error) {
  return PLCast<PLError>(error) ? error->userInfo() : nullptr;
}
