#include "platform/plinth/PLData.h"

#include <plinth/PLData.h>

PLTypeID PLDataGetTypeID() { return PLData::kType.identifier(); }

PLDataRef PLDataCreate(const void* bytes, PLIndex length) {
  if (length < 0 || (!bytes && length > 0)) return nullptr;
  return PLData::Copy({static_cast<const std::byte*>(bytes), size_t(length)}).detach();
}

PLIndex PLDataGetLength(PLDataRef data) { return PLCast<PLData>(data) ? data->length() : 0; }
const void* PLDataGetBytes(PLDataRef data) { return PLCast<PLData>(data) ? data->bytes().data() : nullptr; }
