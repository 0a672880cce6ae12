// Makes tables of a font file for tests: numbers one after the other, and offsets to further tables.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/facereader/TableView.h"

class TableWriter {
 public:
  TableWriter& u16(std::initializer_list<int> values) {
    for (const int value : values) add(uint32_t(value), 2);
    return *this;
  }
  TableWriter& u32(uint32_t value) { return add(value, 4); }

  // An offset that counts from the first byte of this table. The other table follows somewhere behind.
  TableWriter& offset16(const TableWriter& table) { return link(table, 2); }
  TableWriter& offset32(const TableWriter& table) { return link(table, 4); }

  std::vector<std::byte> bytes() const {
    std::vector<std::byte> all = fBytes;
    for (const Link& link : fLinks) {
      Write(all, link.at, uint32_t(all.size()), link.width);
      all.insert(all.end(), link.table.begin(), link.table.end());
    }
    return all;
  }

 private:
  struct Link {
    size_t at;
    size_t width;
    std::vector<std::byte> table;
  };
  static void Write(std::vector<std::byte>& bytes, size_t at, uint32_t value, size_t width) {
    for (size_t i = 0; i < width; ++i) bytes[at + i] = std::byte(value >> 8 * (width - 1 - i));
  }
  TableWriter& add(uint32_t value, size_t width) {
    fBytes.resize(fBytes.size() + width);
    Write(fBytes, fBytes.size() - width, value, width);
    return *this;
  }
  TableWriter& link(const TableWriter& table, size_t width) {
    fLinks.push_back({fBytes.size(), width, table.bytes()});
    return add(0, width);
  }

  std::vector<std::byte> fBytes;
  std::vector<Link> fLinks;
};
