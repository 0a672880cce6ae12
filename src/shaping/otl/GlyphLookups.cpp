#include "shaping/otl/GlyphLookups.h"

#include <algorithm>

namespace OTL {

void GlyphLookups::clear() {
  fSteps.clear();
  fSpans.clear();
  fMayHave.reset();
}

GlyphLookups::Step* GlyphLookups::LastStepOf(PlannedLookup lookup) {
  if (!fMayHave[uint8_t(lookup.lookup)]) return nullptr;
  for (size_t i = fSteps.size(); i-- > 0;) {
    if (fSteps[i].lookup == lookup) return &fSteps[i];
  }
  return nullptr;
}

// No lookup is applied again to the glyphs that it was planned for last.
void GlyphLookups::AddStep(Step step) {
  Step* const last = LastStepOf(step.lookup);
  if (!last) {
    fMayHave[uint8_t(step.lookup.lookup)] = true;
    return fSteps.push_back(step);
  }
  if (SpansOf(step).empty()) return;
  if (SpansOf(*last).empty()) return void(*last = step);
  const PLRange planned = SpansOf(*last).back().glyphs;
  if (planned.length < 0) return;
  if (SpansOf(step).front().glyphs == planned) ++step.firstSpan;
  if (!SpansOf(step).empty()) fSteps.insert(last + 1, step);
}

void GlyphLookups::AddLookup(PlannedLookup lookup) { AddStep({lookup, true, 0, 0}); }

void GlyphLookups::SetLookupsInSpans(std::span<const PlannedLookup> lookups, std::span<const Span> spans) {
  if (lookups.empty() || spans.empty()) return;
  const auto isOutOfOrder = [](const Span& span, const Span& next) {
    return next.glyphs.location < span.glyphs.end();
  };
  const bool isAscending = std::ranges::adjacent_find(spans, isOutOfOrder) == spans.end();
  const size_t first = fSpans.size();
  fSpans.insert(fSpans.end(), spans.begin(), spans.end());
  for (const PlannedLookup& lookup : lookups) AddStep({lookup, isAscending, first, fSpans.size()});
}

void GlyphLookups::SortLookups() {
  const auto precedes = [](const Step& a, const Step& b) {
    return a.lookup != b.lookup ? a.lookup < b.lookup : a.firstSpan < b.firstSpan;
  };
  if (!std::is_sorted(fSteps.begin(), fSteps.end(), precedes))
    std::sort(fSteps.begin(), fSteps.end(), precedes);
}

}  // namespace OTL
