// Showing glyphs. Font, size and text matrix come from the context.
#pragma once

#include <span>
#include <string_view>

#include "platform/tracery/DRContext.h"

// Whether the text matrix is flipped, as it must be where the y axis of a page points down.
inline bool DRContextHasFlippedText(DRContextRef context) { return context->textMatrix.d < 0; }

// Positions are in text space: they go through the whole text matrix, and the text position stays.
void DRContextShowGlyphsAtPositions(DRContextRef context, const uint16_t* glyphs, const DRPoint* positions,
                                    PLIndex count);

// The characters that glyphs stand for: with them the text of a document can be searched and copied.
struct DRTextRecord {
  std::u16string_view characters;  // of the whole run
  PLIndex start;                   // the index of the first of them
  const PLIndex* indices;          // where the characters of each shown glyph begin
  std::span<const PLIndex>
      runIndices;  // the same for all glyphs of the run, in any order: they also tell the ends
  bool rightToLeft = false;
  DRFloat lastAdvance = 0;    // from the last glyph of the run to the next text, along the line in user space
  bool spaceFollows = false;  // in another run: cairo writes no text that has no ink

  PLIndex end() const { return start + PLIndex(characters.size()); }
};
void DRContextShowGlyphsAtPositionsWithString(DRContextRef context, const uint16_t* glyphs,
                                              const DRPoint* positions, PLIndex count,
                                              const DRTextRecord& text);

// Begins at the text position and leaves it after the last glyph. Advances are in user space.
void DRContextShowGlyphsWithAdvances(DRContextRef context, const uint16_t* glyphs, const DRSize* advances,
                                     PLIndex count, const DRTextRecord* text = nullptr);
