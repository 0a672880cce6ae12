// A fixture's table with other values in a few places.
#pragma once

#include <map>
#include <string>

#include "platform/facereader/FRFont.h"
#include "support/Bytes.h"

inline std::string PatchedTable(const std::string& fixture, uint32_t tag,
                                const std::map<size_t, int>& bytesByOffset) {
  const auto font = FRFontCreateFontsWithPath(TEST_FONTS "/" + fixture).at(0);
  std::string table = StringOf(font->table(tag).bytes());
  for (const auto& [offset, value] : bytesByOffset) table.at(offset) = char(value);
  return table;
}
