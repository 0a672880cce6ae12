// What a pass of shaping knows about each glyph beside what is kept with the glyph itself.
#pragma once

#include <cstdint>

#include "core/TInlineVector.h"

struct TGlyphAuxDataListEntry {
  const uint32_t* features = nullptr;  // tags up to a 0, in a static table; null: none
  uint32_t classWord = 0;              // what kind of character it is, in the terms of its script's engine
  uint32_t syllable = 0;               // neighbouring syllables have different numbers; 0: none
};

using TGlyphAuxDataList = TInlineVector<TGlyphAuxDataListEntry, 30>;
