// Which glyphs of a view have become several, for those who counted the glyphs before that.
#pragma once

#include <plinth/PLBase.h>

#include <algorithm>

#include "core/TInlineVector.h"

// How many times longer a font may make a text.
constexpr PLIndex kMostGrowth = 128;

// Nothing has to be renumbered for each inserted glyph: an index is translated when it is used. That takes
// constant time as long as notes and questions go through the text in order, in either direction.
class GlyphGrowth {
 public:
  bool empty() const { return fIsEmpty; }

  // The glyph that is at this index now has got more beside it.
  void Note(PLIndex index, PLIndex added) {
    if (added <= 0) return;
    const PLIndex glyph = Original(index);
    fIsEmpty = false;
    if (fBefore.empty() || fBefore.back().glyph != glyph) fBefore.push_back({glyph, 0});
    fBefore.back().added += added;
    fAddedBefore += added;
  }

  // Where the glyphs begin that an original one has become.
  PLIndex Moved(PLIndex glyph) {
    if (glyph == 0 || empty()) return glyph;
    while (!fBefore.empty() && fBefore.back().glyph >= glyph) StepBack();
    while (!fBehind.empty() && fBehind.back().glyph < glyph) StepOn();
    return glyph + fAddedBefore;
  }
  PLRange Moved(PLRange glyphs) {
    if (empty()) return glyphs;
    const PLIndex start = Moved(glyphs.location);
    return {start, Moved(glyphs.end()) - start};
  }

  // The original glyph that the one at this index has come from.
  PLIndex Original(PLIndex index) {
    if (empty()) return index;
    while (!fBefore.empty() && fBefore.back().glyph + fAddedBefore - fBefore.back().added > index) StepBack();
    while (!fBehind.empty() && fBehind.back().glyph + fAddedBefore <= index) StepOn();
    return fBefore.empty() ? index : std::max(index - fAddedBefore, fBefore.back().glyph);
  }

 private:
  struct Grown {
    PLIndex glyph, added;
  };
  void StepBack() {
    fAddedBefore -= fBehind.emplace_back(fBefore.back()).added;
    fBefore.pop_back();
  }
  void StepOn() {
    fAddedBefore += fBefore.emplace_back(fBehind.back()).added;
    fBehind.pop_back();
  }

  // On both sides of the place that was asked for last, the nearest one last.
  TInlineVector<Grown, 4> fBefore, fBehind;
  PLIndex fAddedBefore = 0;
  bool fIsEmpty = true;
};
