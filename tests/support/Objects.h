// Objects for tests, and the texts of objects.
#pragma once

#include <string>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLString.h"
#include "platform/plinth/PLURL.h"

inline std::string Text(PLTypeRef object) {
  if (!object) return "none";
  return TPLRef<PLString>::Adopt(PLCopyDescription(object))->utf8();
}

inline TPLRef<PLURL> URL(const std::string& text) { return PLURL::MakeWithString(PLString::MakeUTF8(text)); }

inline TPLRef<PLString> String(std::string_view text) { return PLString::MakeUTF8(text); }

inline TPLRef<PLArray> Strings(std::initializer_list<const char*> texts) {
  PLMutableArray strings;
  for (const char* text : texts) strings.append(String(text));
  return PLArrayImmutableCopy(&strings);
}
