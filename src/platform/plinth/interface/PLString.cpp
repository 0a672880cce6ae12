#include "platform/plinth/PLString.h"

#include <plinth/PLString.h>

#include "platform/plinth/interface/WriteOut.h"

PLTypeID PLStringGetTypeID() { return PLString::kType.identifier(); }

PLStringRef PLStringCreateWithUTF8(const char* text, PLIndex length) {
  if (!text || length < -1) return nullptr;
  return PLString::MakeUTF8(length < 0 ? std::string_view(text) : std::string_view(text, size_t(length)))
      .detach();
}

PLStringRef PLStringCreateWithUTF16(const char16_t* units, PLIndex length) {
  if (length < 0 || (!units && length > 0)) return nullptr;
  return PLString::Make({units, size_t(length)}).detach();
}

PLIndex PLStringGetLength(PLStringRef string) { return PLCast<PLString>(string) ? string->length() : 0; }
const char16_t* PLStringGetUnits(PLStringRef string) {
  return PLCast<PLString>(string) ? string->units() : nullptr;
}

PLIndex PLStringGetUTF8(PLStringRef string, char* buffer, PLIndex size) {
  return PLCast<PLString>(string) ? WriteOut(string->utf8(), buffer, size) : 0;
}
