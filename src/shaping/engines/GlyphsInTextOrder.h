// The glyphs of a view, indexed in logical order, so that an engine's rules hold for both directions.
#pragma once

#include "text/glue/TRunGlue.h"

// Side data is attached to the view and as long as it.
class GlyphsInTextOrder {
 public:
  explicit GlyphsInTextOrder(TRunGlue& glyphs) : fGlyphs(glyphs) {}

  PLIndex length() const { return fGlyphs.length(); }
  // The way back is the same.
  PLIndex InView(PLIndex index) const { return IsForward() ? index : length() - 1 - index; }
  PLRange InView(PLRange range) const {
    return IsForward() ? range : PLRange{length() - range.end(), range.length};
  }

  bool IsDeleted(PLIndex index) const { return TRunGlue::TGlyph(fGlyphs, InView(index)).IsDeleted(); }
  PLIndex StringIndexOf(PLIndex index) const { return fGlyphs.GetStringIndex(InView(index)); }
  uint32_t& ClassWordOf(PLIndex index) const { return (*fGlyphs.auxData)[size_t(InView(index))].classWord; }

  // Behind the glyph and the deleted components of its ligature.
  PLIndex EndOfGlyph(PLIndex index, PLIndex limit) const {
    PLIndex end = index + 1;
    while (end < limit && IsDeleted(end)) ++end;
    return end;
  }

  // Brings those from `middle` on in front of those from `first` on.
  void Rotate(PLIndex first, PLIndex middle, PLIndex last) const {
    if (IsForward()) return fGlyphs.Rotate(first, middle, last, fGlyphs.auxData);
    const PLIndex end = length();
    fGlyphs.Rotate(end - last, end - middle, end - first, fGlyphs.auxData);
  }
  // A glyph that has no character of its own, beside one whose character it takes over.
  bool InsertBefore(PLIndex index, uint16_t glyph) const {
    const PLIndex at = InView(index);
    return fGlyphs.DoGlyphInsertion(&glyph, 1,
                                    {.at = at, .source = at, .before = IsForward(), .keepsComponents = true});
  }

 private:
  bool IsForward() const { return fGlyphs.Direction() > 0; }

  TRunGlue& fGlyphs;
};
