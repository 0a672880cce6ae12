// The skipping iterator of lookups: walks over glyphs in one direction, past those that the lookup's flags
// ignore.
#pragma once

#include <span>

#include "shaping/otl/Lookup.h"
#include "text/glue/TRunGlue.h"

// Of a mark or a part of a ligature: its component number. Of a ligature: how many components it has.
inline uint32_t ComponentNumber(uint32_t props) {
  return (props & kGlyphComponentMask) >> kGlyphComponentShift;
}
inline uint32_t LigatureID(uint32_t props) { return (props & kGlyphLigatureMask) >> kGlyphLigatureShift; }

class TGlyphIterator {
 public:
  // Starts before the first glyph of the range, for direction -1 behind the last one. Other glyphs of the
  // view are looked at, but not changed.
  TGlyphIterator(TRunGlue& view, int direction, PLRange range, const OTL::AllGlyphBits* ignored)
      : ignored(ignored), fView(view), fDirection(direction) {
    const PLIndex length = view.length(), end = std::min(range.end(), length);
    fRangeStart = direction > 0 ? range.location - 1 : end;
    fRangeEnd = direction > 0 ? end : range.location - 1;
    fContextStart = direction > 0 ? -1 : length;
    fContextEnd = direction > 0 ? length : -1;
    current = fRangeStart;
  }

  // Rules see no backtrack or lookahead glyphs beyond these.
  void LimitContext(PLRange context) {
    fContextStart = fDirection > 0 ? context.location - 1 : context.end();
    fContextEnd = fDirection > 0 ? context.end() : context.location - 1;
  }

  TRunGlue& View() const { return fView; }
  int Direction() const { return fDirection; }
  uint16_t CurrentGlyphID() const { return fView.GetGlyphID(current); }
  bool CurrentGlyphIsIgnored() const {
    const uint16_t glyph = CurrentGlyphID();
    return glyph == kNoGlyph || IsIgnored(glyph);
  }

  // All steps count only glyphs that are not ignored. A step that finds none answers false and leaves the
  // iterator at the bound: that of the range, or for the context that of the view.
  bool Next(PLIndex count = 1) { return Step(fDirection, fRangeEnd, count); }
  bool Prev() { return Step(-fDirection, fRangeStart, 1); }
  bool NextContext() { return StepContext(fDirection, fContextEnd); }
  bool PrevContext() { return StepContext(-fDirection, fContextStart); }
  bool NextCoveredBy(const OTL::Lookup& lookup);

  // Goes on with a list of glyph indices, one for each step of Next, until it has the given index; false when
  // the range ends before. The iterator stays where it is.
  using Positions = TInlineVector<PLIndex, 16>;
  bool FindFollowing(Positions& positions, size_t index) {
    return positions.size() > index || ExtendPositions(positions, index);
  }

  // Puts glyphs behind the current one in the order of the text. False when the view can't grow.
  bool DoGlyphInsertion(Array<BE16> glyphs);
  // Puts glyphs, at least one, in the place of the current one. `replaced` tells which glyphs of the view the
  // new ones stand for; its length is 0 where one took the place of one.
  bool ReplaceWithGlyphs(Array<BE16> glyphs, PLRange& replaced);
  // Ligates the glyph at `first` with its components, which are deleted, and gives the marks between them
  // component numbers for mark-to-ligature attachment. Without a GDEF table all glyphs count as marks.
  void DoLigature(PLIndex first, uint16_t ligature, std::span<const PLIndex> components,
                  const OTL::GDEF* gdef);

  PLIndex current;                   // before the first step and after the last one outside the range
  const OTL::AllGlyphBits* ignored;  // null: none
  PLIndex lastMark = -1;             // the last mark that was to be attached,
  PLIndex beforeLastMark = -1;       // and the glyph before it and its like, or -1

 private:
  bool IsIgnored(uint16_t glyph) const {
    return fView.IsDeleted(current) || (ignored && OTL::HasGlyph(*ignored, glyph));
  }
  bool IsAtBound(int direction, PLIndex bound) const {
    return direction > 0 ? current >= bound : current <= bound;
  }
  [[gnu::always_inline]] bool Step(int direction, PLIndex bound, PLIndex count) {
    if (IsAtBound(direction, bound)) return false;
    while (count > 0) {
      current += direction;
      if (IsAtBound(direction, bound)) return false;
      if (!CurrentGlyphIsIgnored()) --count;
    }
    return true;
  }
  bool StepContext(int direction, PLIndex bound) {
    // Thousands of marks or deleted glyphs would be passed again by each rule.
    constexpr PLIndex kReach = 1024;
    const PLIndex reached = current + direction * kReach;
    bound = direction > 0 ? std::min(bound, reached) : std::max(bound, reached);
    do {
      if (!Step(direction, bound, 1)) return false;
    } while (fView.GetGlyphProps(current) & kGlyphNonJoiner);
    return true;
  }
  bool ExtendPositions(Positions& positions, size_t index);
  PLIndex DeletedGlyphsBehind();
  uint16_t ClassOf(PLIndex index, const OTL::GDEF* gdef) const;
  void NumberMarks(PLIndex first, uint32_t firstProps, std::span<const PLIndex> components,
                   uint32_t ligatureID, bool numbersMarksBetween, const OTL::GDEF* gdef);

  TRunGlue& fView;
  int fDirection;
  // The indices before the first and behind the last glyph, in the direction of the iterator.
  PLIndex fRangeStart, fRangeEnd;
  PLIndex fContextStart, fContextEnd;
};
