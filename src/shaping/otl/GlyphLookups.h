// The plan of a pass: which lookups are applied, in this order, and to which glyphs.
#pragma once

#include <bitset>
#include <span>

#include "fonts/tables/GCommon.h"

namespace OTL {

// Glyphs are counted as they are when the pass begins. The lookups of a feature share one list of spans.
class GlyphLookups {
 public:
  struct Span {
    PLRange glyphs;         // of the view; a negative length reaches to its end
    PLRange syllable = {};  // all that context rules see; length 0: the whole view
  };
  using Spans = TInlineVector<Span, 16>;
  // A lookup that is planned again has further steps, behind its first one.
  struct Step {
    PlannedLookup lookup;
    bool isAscending;  // each span begins behind the one before
    size_t firstSpan, endOfSpans;
  };

  bool empty() const { return fSteps.empty(); }
  size_t size() const { return fSteps.size(); }
  const Step& operator[](size_t index) const { return fSteps[index]; }
  std::span<const Span> SpansOf(const Step& step) const {
    return {fSpans.data() + step.firstSpan, fSpans.data() + step.endOfSpans};
  }
  void clear();

  void AddLookup(PlannedLookup lookup);  // for no glyphs yet
  // A lookup keeps the place at which it was planned first.
  void SetLookupsInRange(std::span<const PlannedLookup> lookups, PLRange glyphs, PLRange syllable = {}) {
    const Span span{glyphs, syllable};
    SetLookupsInSpans(lookups, {&span, 1});
  }
  void SetLookupsInSpans(std::span<const PlannedLookup> lookups, std::span<const Span> spans);
  void SortLookups();  // into the order of the font

 private:
  Step* LastStepOf(PlannedLookup lookup);  // null for none
  void AddStep(Step step);

  TInlineVector<Step, 64> fSteps;
  Spans fSpans;
  std::bitset<256> fMayHave;  // by the low byte of a lookup's index
};

}  // namespace OTL
