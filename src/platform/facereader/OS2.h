// The 'OS/2' table: what a font says of its style, its lines and the characters that it is meant for.
#pragma once

#include <algorithm>
#include <cstring>
#include <optional>

#include "platform/facereader/TableView.h"

struct OS2Record {
  BE16 version;
  BEI16 averageWidth;
  BE16 weightClass, widthClass;
  BE16 embedding;
  BEI16 subscript[4], superscript[4];
  BEI16 strikeoutSize, strikeoutPosition;
  BE16 familyClass;
  uint8_t panose[10];  // the kind of the font, then of Latin text the shape of its serifs
  BE32 unicodeRanges[4];
  BE32 vendor;
  BE16 selection;
  BE16 firstCharacter, lastCharacter;
  BEI16 typoAscender, typoDescender, typoLineGap;
  BE16 winAscent, winDescent;
  // Since version 1
  BE32 codePages[2];
  // Since version 2
  BEI16 xHeight, capHeight;
  BE16 defaultCharacter, breakCharacter, longestContext;
  // Since version 5, in twentieths of points
  BE16 lowerPointSize, upperPointSize;
};
static_assert(sizeof(OS2Record) == 100);

// A copy of the table. Fields that an older or shorter one lacks are 0.
class OS2 : public OS2Record {
 public:
  explicit OS2(TableView table) : OS2Record(), fSize(table.size()) {
    if (fSize)
      std::memcpy(static_cast<OS2Record*>(this), table.bytes().data(), std::min(fSize, sizeof(OS2Record)));
  }
  explicit OS2(const PLData* table) : OS2(TableView(table)) {}

  bool isWhole() const { return fSize >= offsetof(OS2Record, codePages); }  // all of version 0
  // 1 to 1000; some fonts give it in hundreds. None without the table.
  std::optional<uint16_t> cssWeight() const {
    if (!isWhole()) return std::nullopt;
    unsigned weight = weightClass <= 10 ? weightClass * 100u : weightClass;
    // Some bold fonts keep the class of their regular one: only 'fsSelection' tells.
    if (weight < 600 && selection & kBold) weight = 700;
    return uint16_t(std::clamp(weight, 1u, 1000u));
  }
  bool hasPointSizes() const { return version >= 5 && fSize >= sizeof(OS2Record); }

  enum Selection : uint16_t { kBold = 0x20, kUseTypoMetrics = 0x80 };

 private:
  size_t fSize;
};
