// Appends the big-endian fields of a table that is being written.
#pragma once

#include "faces/tables/LookupTableWriter.h"

using TableBytes = std::vector<std::byte>;

inline void Append4_BE(TableBytes& bytes, uint32_t value) {
  Append2_BE(bytes, uint16_t(value >> 16));
  Append2_BE(bytes, uint16_t(value));
}

inline void AppendData(TableBytes& bytes, std::span<const std::byte> data) {
  bytes.insert(bytes.end(), data.begin(), data.end());
}
