#include "shaping/otl/GlyphLookups.h"

#include <algorithm>

namespace OTL {

void GlyphLookups::clear() {
  fSteps.clear();
  fSpans.clear();
  fMayHave.reset();
}

inline GlyphLookups::Step* GlyphLookups::LastStepOf(PlannedLookup lookup) {
  if (!fMayHave[uint8_t(lookup.lookup)]) return nullptr;
  for (size_t i = fSteps.size(); i-- > 0;) {
    if (fSteps[i].lookup == lookup) return &fSteps[i];
  }
  return nullptr;
}

inline void GlyphLookups::AddStep(PlannedLookup lookup, SpanList spans) {
  const Step step{lookup, uint32_t(fSteps.size()), spans};
  if (Step* const last = LastStepOf(lookup)) return AddFurtherStep(*last, step);
  fMayHave[uint8_t(lookup.lookup)] = true;
  fSteps.push_back(step);
}

// No lookup is applied again to the glyphs that it was planned for last.
void GlyphLookups::AddFurtherStep(Step& last, Step step) {
  if (step.spans.empty()) return;
  if (last.spans.empty()) return void(last.spans = step.spans);
  const PLRange planned = SpansOf(last).back().glyphs;
  if (planned.length < 0) return;
  if (SpansOf(step).front().glyphs == planned) ++step.spans.first;
  if (!step.spans.empty()) fSteps.insert(&last + 1, step);
}

void GlyphLookups::AddLookup(PlannedLookup lookup) { AddStep(lookup, {}); }

GlyphLookups::SpanList GlyphLookups::AddList(std::span<const Span> spans) {
  const size_t first = fSpans.size();
  if (spans.size() == 1) {
    fSpans.push_back(spans[0]);
    return {first, first + 1};
  }
  fSpans.insert(fSpans.end(), spans.begin(), spans.end());
  const auto isOutOfOrder = [](const Span& span, const Span& next) {
    return next.glyphs.location < span.glyphs.end();
  };
  return {first, fSpans.size(), std::ranges::adjacent_find(spans, isOutOfOrder) == spans.end()};
}

void GlyphLookups::SetLookupsInList(std::span<const PlannedLookup> lookups, SpanList spans) {
  if (spans.empty()) return;
  for (const PlannedLookup& lookup : lookups) AddStep(lookup, spans);
}

void GlyphLookups::SortLookups() {
  const auto precedes = [](const Step& a, const Step& b) {
    return a.lookup != b.lookup ? a.lookup < b.lookup : a.number < b.number;
  };
  if (!std::is_sorted(fSteps.begin(), fSteps.end(), precedes))
    std::sort(fSteps.begin(), fSteps.end(), precedes);
}

}  // namespace OTL
