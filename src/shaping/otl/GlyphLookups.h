// The plan of a 'GSUB' pass: which lookups are applied, in which order, and to which glyphs.
#pragma once

#include <bitset>
#include <span>

#include "faces/tables/GCommon.h"

namespace OTL {

// Glyphs are counted as they are when the pass begins. The lookups of a feature share one list of spans.
class GlyphLookups {
 public:
  struct Span {
    PLRange glyphs;         // of the view; a negative length reaches to its end
    PLRange syllable = {};  // all that context rules see; length 0: the whole view
  };
  using Spans = TInlineVector<Span, 16>;
  struct SpanList {
    size_t first = 0, end = 0;  // among those of the plan
    bool isAscending = true;    // each span begins behind the one before
    bool empty() const { return first == end; }
  };
  // A lookup that is planned again has further steps, behind its first one.
  struct Step {
    PlannedLookup lookup;
    uint32_t number;  // in the order of planning
    SpanList spans;
  };

  bool empty() const { return fSteps.empty(); }
  size_t size() const { return fSteps.size(); }
  const Step& operator[](size_t index) const { return fSteps[index]; }
  std::span<const Span> SpansOf(const Step& step) const {
    return {fSpans.data() + step.spans.first, fSpans.data() + step.spans.end};
  }
  void clear();

  void AddLookup(PlannedLookup lookup);  // for no glyphs yet
  // A lookup keeps the place at which it was planned first.
  void SetLookupsInRange(std::span<const PlannedLookup> lookups, PLRange glyphs, PLRange syllable = {}) {
    const Span span{glyphs, syllable};
    SetLookupsInSpans(lookups, {&span, 1});
  }
  void SetLookupsInSpans(std::span<const PlannedLookup> lookups, std::span<const Span> spans) {
    if (!lookups.empty()) SetLookupsInList(lookups, AddList(spans));
  }
  // The same in two steps, for spans that several features share.
  SpanList AddList(std::span<const Span> spans);
  void SetLookupsInList(std::span<const PlannedLookup> lookups, SpanList spans);
  void SortLookups();  // into lookup list order

 private:
  Step* LastStepOf(PlannedLookup lookup);  // null for none
  void AddStep(PlannedLookup lookup, SpanList spans);
  void AddFurtherStep(Step& last, Step step);

  TInlineVector<Step, 64> fSteps;
  Spans fSpans;
  std::bitset<256> fMayHave;  // by the low byte of a lookup's index
};

}  // namespace OTL
