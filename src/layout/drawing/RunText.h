// The characters of a run's glyphs, for documents whose text can be searched and copied.
#pragma once

#include <vector>

#include "core/TCharStream.h"
#include "platform/tracery/DRContextText.h"

class TRun;

class RunText {
 public:
  explicit RunText(const TRun* run);  // null: nobody asks for them
  RunText(const RunText&) = delete;
  RunText& operator=(const RunText&) = delete;

  // Without text, as of a truncation token, the font has the characters of the glyphs.
  bool IsEmpty() const { return fRecord.runIndices.empty(); }
  // The record of the glyphs from there on, until the next call. Null without text.
  const DRTextRecord* From(PLIndex firstGlyph);
  void Forget() { fRecord.characters = {}; }  // from now on glyphs stand for no character

 private:
  PLRange CharactersInWholeClusters(const TRun& run);
  void Gather(PLRange cluster, PLIndex character);

  TCharStream::Buffer fBuffer;
  std::vector<PLIndex> fIndices;
  DRTextRecord fRecord{};
};
