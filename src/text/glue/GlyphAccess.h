// Cursors for state machines, which read every glyph again for each subtable. They answer as TRunGlue::TGlyph
// does, but go straight to the arrays, so they hold only while no glyphs are inserted.
#pragma once

#include "text/glue/TRunGlue.h"

// For a view of a client's arrays.
class TRunGlue::TGlyphInVector {
 public:
  TGlyphInVector(TRunGlue& view, PLIndex index)
      : fView(view), fGlyphs(view.fGlyphs + view.fShift), fIndex(index) {}

  PLIndex Index() const { return fIndex; }
  void MoveBy(PLIndex step) { fIndex += step; }
  uint16_t glyphID() const { return fGlyphs[fIndex]; }
  bool IsDeleted() const { return glyphID() == kNoGlyph || fView.IsDeleted(fIndex); }

 private:
  TRunGlue& fView;  // its property words may come into being on the way
  const uint16_t* fGlyphs;
  PLIndex fIndex;
};

// For a view of exactly one run.
class TRunGlue::TGlyphInSingleRun {
 public:
  TGlyphInSingleRun(TRunGlue& view, PLIndex index)
      : fGlyphs(view.fGlyphs), fProps(view.fProps.words), fIndex(index) {}

  PLIndex Index() const { return fIndex; }
  void MoveBy(PLIndex step) { fIndex += step; }
  uint16_t glyphID() const { return fGlyphs[fIndex]; }
  bool IsDeleted() const { return glyphID() == kNoGlyph || fProps[fIndex] & kGlyphDeleted; }

 private:
  const uint16_t* fGlyphs;
  const uint32_t* fProps;
  PLIndex fIndex;
};

// Calls `use` with the quickest cursor that fits the view.
template <class Use>
void WithGlyphCursor(TRunGlue& view, PLIndex index, const Use& use) {
  if (!view.HasLine()) {
    use(TRunGlue::TGlyphInVector(view, index));
  } else if (view.RunCount() == 1) {
    use(TRunGlue::TGlyphInSingleRun(view, index));
  } else {
    use(TRunGlue::TGlyph(view, index));
  }
}
