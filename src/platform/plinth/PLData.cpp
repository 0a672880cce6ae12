#include "platform/plinth/PLData.h"

#include <algorithm>
#include <cstring>

bool PLData::equal(const PLObject& other) const {
  const auto& data = static_cast<const PLData&>(other);
  return fBytes.size() == data.fBytes.size() &&
         (fBytes.empty() || std::memcmp(fBytes.data(), data.fBytes.data(), fBytes.size()) == 0);
}

uint64_t PLData::hash() const {
  // The start tells most data apart, and large font files are cheap to hash so.
  uint64_t hash = fBytes.size();
  for (std::byte byte : fBytes.first(std::min<size_t>(fBytes.size(), 256))) hash = hash * 31 + uint64_t(byte);
  return hash;
}
