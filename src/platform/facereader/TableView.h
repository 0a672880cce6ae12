// How the library reads font bytes: a bounds-checked view of big-endian data.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

#include "platform/plinth/PLData.h"

// A big-endian integer as it stands in a font file: any alignment, read when it is used.
template <class T>
struct BigEndian {
  std::byte bytes[sizeof(T)];

  BigEndian() = default;
  explicit BigEndian(T value) { *this = value; }
  constexpr operator T() const {
    std::make_unsigned_t<T> value = 0;
#pragma GCC unroll 8  // which lets the compiler see one load and one swap
    for (std::byte byte : bytes) value = std::make_unsigned_t<T>(uint64_t(value) << 8 | uint64_t(byte));
    return T(value);
  }
  BigEndian& operator=(T value) {
    for (size_t i = sizeof(T); i-- > 0; value = T(uint64_t(std::make_unsigned_t<T>(value)) >> 8))
      bytes[i] = std::byte(value & 0xFF);
    return *this;
  }
};
using BE16 = BigEndian<uint16_t>;
using BE32 = BigEndian<uint32_t>;
using BEI16 = BigEndian<int16_t>;
using BEI32 = BigEndian<int32_t>;

struct BE24 {
  std::byte bytes[3];
  constexpr operator uint32_t() const {
    return uint32_t(bytes[0]) << 16 | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]);
  }
};

template <class Record>
inline constexpr Record kZeroRecord{};

// Records that follow each other in a table. An index outside gives a record of zeros.
template <class Record>
class Array {
 public:
  static_assert(alignof(Record) == 1 && std::is_trivially_copyable_v<Record>);

  constexpr Array() = default;
  constexpr Array(const Record* first, size_t count) : fFirst(first), fCount(count) {}

  size_t size() const { return fCount; }
  bool empty() const { return fCount == 0; }
  const Record& operator[](size_t index) const {
    return index < fCount ? fFirst[index] : kZeroRecord<Record>;
  }
  const Record* begin() const { return fFirst; }
  const Record* end() const { return fFirst + fCount; }
  Array first(size_t count) const { return {fFirst, count < fCount ? count : fCount}; }

 private:
  const Record* fFirst = nullptr;
  size_t fCount = 0;
};

class TableView {
 public:
  constexpr TableView() = default;
  constexpr TableView(std::span<const std::byte> bytes) : fBytes(bytes) {}
  // The data must outlive the view. Null gives an empty view.
  TableView(const PLData* data) : fBytes(data ? data->bytes() : std::span<const std::byte>()) {}

  size_t size() const { return fBytes.size(); }
  bool empty() const { return fBytes.empty(); }
  explicit operator bool() const { return !fBytes.empty(); }
  std::span<const std::byte> bytes() const { return fBytes; }
  bool holds(size_t offset, size_t length) const { return offset <= size() && length <= size() - offset; }

  // The record at the offset, or null when it does not fit.
  template <class Record>
  const Record* record(size_t offset = 0) const {
    static_assert(alignof(Record) == 1 && std::is_trivially_copyable_v<Record>);
    return holds(offset, sizeof(Record)) ? reinterpret_cast<const Record*>(fBytes.data() + offset) : nullptr;
  }
  // The record that the table begins with, or one of zeros when the table is shorter.
  template <class Record>
  const Record& header() const {
    const auto* const header = record<Record>();
    return header ? *header : kZeroRecord<Record>;
  }
  // The records from the offset on; empty when not all of them fit.
  template <class Record>
  Array<Record> array(size_t offset, size_t count) const {
    if (offset > size() || count > (size() - offset) / sizeof(Record)) return {};
    return {reinterpret_cast<const Record*>(fBytes.data() + offset), count};
  }
  // As many of the records as fit.
  template <class Record>
  Array<Record> arrayThatFits(size_t offset, size_t count) const {
    if (offset > size()) return {};
    const size_t room = (size() - offset) / sizeof(Record);
    return array<Record>(offset, count < room ? count : room);
  }

  // A number at the offset, 0 outside the table.
  uint8_t u8(size_t offset) const { return offset < size() ? uint8_t(fBytes[offset]) : 0; }
  uint16_t u16(size_t offset) const { return number<uint16_t>(offset); }
  int16_t i16(size_t offset) const { return number<int16_t>(offset); }
  uint32_t u32(size_t offset) const { return number<uint32_t>(offset); }
  int32_t i32(size_t offset) const { return number<int32_t>(offset); }

  // What lies from the offset on; empty past the end.
  TableView from(size_t offset) const {
    return offset < size() ? TableView(fBytes.subspan(offset)) : TableView();
  }
  // Exactly this stretch; empty when it does not fit.
  TableView part(size_t offset, size_t length) const {
    return holds(offset, length) ? TableView(fBytes.subspan(offset, length)) : TableView();
  }

 private:
  template <class T>
  T number(size_t offset) const {
    const auto* value = record<BigEndian<T>>(offset);
    return value ? T(*value) : T(0);
  }

  std::span<const std::byte> fBytes;
};

// A four-character tag, first character in the high byte.
constexpr uint32_t Tag(const char (&text)[5]) {
  return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 |
         uint32_t(uint8_t(text[2])) << 8 | uint8_t(text[3]);
}
