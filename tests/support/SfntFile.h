// Font files with tables of a test's own making.
#pragma once

#include <map>

#include "platform/facereader/TableView.h"
#include "platform/system/Files.h"

// The font's tables with these added or put in place of its own; an empty text takes a table away.
inline std::vector<std::byte> FontWithTables(const std::vector<std::byte>& original,
                                             const std::map<uint32_t, std::string>& changes) {
  struct Entry {
    BE32 tag, checksum, offset, length;
  };
  const TableView file{std::span<const std::byte>(original)};
  std::map<uint32_t, std::string> tables;
  for (const Entry& entry : file.array<Entry>(12, file.u16(4))) {
    const auto bytes = file.part(entry.offset, entry.length).bytes();
    tables[entry.tag].assign(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  }
  for (const auto& [tag, text] : changes) tables[tag] = text;
  std::erase_if(tables, [](const auto& table) { return table.second.empty(); });

  std::vector<std::byte> font(original.begin(), original.begin() + 12);
  font.resize(12 + tables.size() * sizeof(Entry));
  font[4] = std::byte(0);
  font[5] = std::byte(tables.size());
  size_t index = 0;
  for (const auto& [tag, text] : tables) {
    Entry entry;
    entry.tag = tag;
    entry.checksum = 0;
    entry.offset = uint32_t(font.size());
    entry.length = uint32_t(text.size());
    std::memcpy(&font[12 + index++ * sizeof entry], &entry, sizeof entry);
    const auto bytes = std::as_bytes(std::span(text));
    font.insert(font.end(), bytes.begin(), bytes.end());
    font.resize((font.size() + 3) / 4 * 4);
  }
  return font;
}

inline std::vector<std::byte> FontWithTables(const std::string& fixture,
                                             const std::map<uint32_t, std::string>& changes) {
  std::error_code error;
  return FontWithTables(ReadFile(TEST_FONTS "/" + fixture, error), changes);
}
