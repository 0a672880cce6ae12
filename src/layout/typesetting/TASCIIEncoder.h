// The fast path for encoding Latin-1 text: glyphs, advances and properties come from a cache of the font.
#pragma once

#include "core/TCharStreamIterator.h"
#include "text/TRun.h"

class TASCIIEncoder {
 public:
  // The run stands for its string range, whose slots in the storage are still empty.
  TASCIIEncoder(TCharStreamIterator& characters, _QLNativeGlyphStorage& storage, TRun& run)
      : fCharacters(characters), fStorage(storage), fRun(run) {}

  // Characters that the table lacks keep glyph 0. Returns EncodingFlags.
  uint32_t Encode(bool shapesForLanguage);

 private:
  TCharStreamIterator& fCharacters;
  _QLNativeGlyphStorage& fStorage;
  TRun& fRun;
};
