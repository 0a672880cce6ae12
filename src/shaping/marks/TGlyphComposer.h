// Fallback mark positioning: puts marks on their base by the bounding boxes of both, for fonts without
// anchors.
#pragma once

#include "text/TLine.h"

class TGlyphComposer {
 public:
  explicit TGlyphComposer(TLine& line) : fLine(line) {}

  // The characters of a base and its marks, and where they stand in the line's text. Whether any glyph
  // changed.
  bool ComposeGlyphs(const TInlineVector<char16_t, 30>& characters,
                     const TInlineVector<PLIndex, 30>& indices);

 private:
  struct Place {
    TRun* run;  // null when the character has no glyph of its own
    PLIndex glyph;
  };
  struct Mark {
    Place place;
    char32_t character;
    DRPoint offset;
  };
  using Marks = TInlineVector<Mark, 30>;
  // What the base and the marks on it cover so far. Positions count from the base's origin.
  struct Cluster {
    TRun& run;
    DRRect box;
    DRSize advance;
    double shift = 0;  // of the base, to the right
    DRRect next;       // the next base, for double diacritics; null without one
    double rightmost = 0;
  };

  Place PlaceOf(PLIndex character) const;
  DRRect BoxOf(const Place& place) const;
  Marks FindMarks(const TInlineVector<char16_t, 30>& characters, const TInlineVector<PLIndex, 30>& indices,
                  PLIndex& end) const;
  DRRect BoxOfNextLetter(const TRun& run, PLIndex character) const;
  bool ComposeHorizontally(const Place& base, Marks& marks, PLIndex end);
  double WayToColumn(const Place& mark) const;
  bool ComposeVertically(const Place& base, const Marks& marks);
  static void PlaceMark(Mark& mark, DRRect box, Cluster& cluster);

  TLine& fLine;
};
