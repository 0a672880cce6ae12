// The 'head' table.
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
