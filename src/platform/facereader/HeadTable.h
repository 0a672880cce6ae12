// The tables that give a font's measures: 'head', 'maxp', and for each direction 'hhea' or 'vhea'.
#pragma once

#include "platform/facereader/TableView.h"

struct HeadTable {
  BE32 version, revision, checkSum, magic;
  BE16 flags, unitsPerEm;
  BE32 created[2], modified[2];
  BEI16 left, bottom, right, top;  // the box around all glyphs
  BE16 style, smallestSize;
  BEI16 direction;
  BE16 indexToLocFormat;  // 0: half of each offset in 16 bits, 1: in 32 bits
  BE16 glyphDataFormat;
};
static_assert(sizeof(HeadTable) == 54);

struct MaximaHeader {  // the beginning of 'maxp'
  BE32 version;
  BE16 glyphCount;
};
static_assert(sizeof(MaximaHeader) == 6);

struct LineHeader {  // the beginning of 'hhea' and 'vhea'
  BE32 version;
  BEI16 ascent, descent, lineGap;
  BE16 maximumAdvance;
};
struct AdvancesHeader : LineHeader {  // the whole of them
  BEI16 others[11];
  BE16 advanceCount;  // of glyphs with an advance of their own
};
static_assert(sizeof(LineHeader) == 12 && sizeof(AdvancesHeader) == 36);
