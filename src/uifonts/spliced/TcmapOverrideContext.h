// A character map that a component has in place of its font's 'cmap' table.
#pragma once

#include <span>

#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLData.h"

class TcmapOverrideContext {
 public:
  explicit TcmapOverrideContext(const PLData* data);  // null and damaged data map nothing

  uint16_t GetMappedGlyph(char32_t character) const;
  TPLRef<PLCharacterSet> CreateCharacterSet() const;

 private:
  template <class Integer>
  struct LittleEndian {
    uint8_t bytes[sizeof(Integer)];
    operator Integer() const {
      Integer value = 0;
      for (size_t i = sizeof bytes; i-- > 0;) value = Integer(value << 8 | bytes[i]);
      return value;
    }
  };
  struct Record {
    LittleEndian<uint32_t> character;
    LittleEndian<uint16_t> glyph, unused;
  };
  static_assert(sizeof(Record) == 8);

  std::span<const Record> fRecords;  // in the data, which must outlive this
};
