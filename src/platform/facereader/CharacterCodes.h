// The codes of one encoding and their glyphs: a subtable of the 'cmap' table.
#pragma once

#include <functional>
#include <memory>

#include "platform/facereader/TableView.h"

// What subtables of formats 0 to 6 begin with, and those of formats 8 to 13.
struct ShortCodesHeader {
  BE16 format, length, language;
};
struct LongCodesHeader {
  BE16 format, reserved;
  BE32 length, language;
};
struct SegmentCodesHeader : ShortCodesHeader {  // of format 4
  BE16 doubledSegmentCount;
  BE16 searchHints[3];
};
static_assert(sizeof(ShortCodesHeader) == 6 && sizeof(LongCodesHeader) == 12 &&
              sizeof(SegmentCodesHeader) == 14);

class CharacterCodes {
 public:
  virtual ~CharacterCodes() = default;

  virtual unsigned glyph(char32_t code) const = 0;  // 0 for a code that is not mapped

  // The stretches that hold all mapped codes, and others too. Damaged tables may repeat themselves.
  using VisitRange = std::function<void(char32_t first, char32_t last)>;
  virtual void forEachRange(const VisitRange& visit) const = 0;

  // The table from the subtable on. Null for a format that is unknown or cut short.
  static std::unique_ptr<const CharacterCodes> Read(TableView table);
};
