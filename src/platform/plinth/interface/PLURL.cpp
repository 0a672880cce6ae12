#include "platform/plinth/PLURL.h"

#include <plinth/PLURL.h>

#include "platform/plinth/interface/WriteOut.h"

PLTypeID PLURLGetTypeID() { return PLURL::kType.identifier(); }
PLURLRef PLURLCreateWithString(PLStringRef text) {
  return PLURL::MakeWithString(PLCast<PLString>(text)).detach();
}

PLURLRef PLURLCreateWithPath(const char* path, bool isDirectory) {
  return path ? PLURL::MakeWithPath(path, isDirectory).detach() : nullptr;
}

PLStringRef PLURLGetString(PLURLRef url) { return PLCast<PLURL>(url) ? url->string() : nullptr; }

PLIndex PLURLGetPath(PLURLRef url, char* buffer, PLIndex size) {
  return PLCast<PLURL>(url) ? WriteOut(url->path(), buffer, size) : 0;
}
