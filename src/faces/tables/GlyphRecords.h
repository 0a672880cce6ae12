// The glyph and range records of Coverage and ClassDef tables, and the binary search in them.
#pragma once

#include <bit>

#include "platform/facereader/TableView.h"

namespace OTL {

struct GlyphRangeRecord {
  BE16 first;
  BE16 last;
  BE16 value;  // a class, or the coverage index of the first glyph
};
static_assert(sizeof(GlyphRangeRecord) == 6);

inline uint16_t FirstGlyph(const BE16& glyph) { return glyph; }
inline uint16_t FirstGlyph(const GlyphRangeRecord& range) { return range.first; }

// The last record that does not begin after the glyph; the first record when all do. There must be one.
template <class Record>
const Record& LastRecordUpTo(const Record* records, size_t count, uint16_t glyph) {
  size_t step = std::bit_floor(count);
  const Record* record = records + (FirstGlyph(records[count - step]) <= glyph ? count - step : 0);
  while (step /= 2) record += FirstGlyph(record[step]) <= glyph ? step : 0;
  return *record;
}

}  // namespace OTL
