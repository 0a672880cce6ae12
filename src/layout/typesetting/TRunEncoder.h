// Makes runs over the glyphs of a client's own storage.
#pragma once

#include <quillet/QLGlyphStorage.h>

#include "text/TRun.h"

class TRunEncoder {
 public:
  TRunEncoder(QLRunCopyCharactersCallback copyCharacters, QLRunBidiLevelsCallback bidiLevels, void* refCon)
      : fCopyCharacters(copyCharacters), fBidiLevels(bidiLevels), fRefCon(refCon) {}

  // One run, or an array of them; null when they can't be made.
  TPLRef<const PLObject> Encode(_QLGlyphStorage* storage, PLRange glyphs, uint32_t options,
                                const PLDictionary* attributes) const;

 private:
  TPLRef<const PLObject> ReorderGlyphs(const TPLRef<QLRun>& run, uint32_t options) const;

  QLRunCopyCharactersCallback fCopyCharacters;
  QLRunBidiLevelsCallback fBidiLevels;
  void* fRefCon;
};
