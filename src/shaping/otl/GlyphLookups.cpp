#include "shaping/otl/GlyphLookups.h"

#include <algorithm>

namespace OTL {
namespace {

bool IsOpenEnded(PLRange range) { return range.length < 0; }

// Widens a range by another one that overlaps it or touches it; false when none does.
bool Merge(PLRange& range, PLRange other) {
  if (other.location > range.end()) return false;
  const PLIndex start = std::min(range.location, other.location);
  if (IsOpenEnded(other)) {
    range = {start, -1};
    return true;
  }
  if (other.end() < range.location) return false;
  range = {start, std::max(range.end(), other.end()) - start};
  return true;
}

}  // namespace

GlyphLookups::Entry& GlyphLookups::EntryOf(PlannedLookup lookup) {
  // Engines plan a lookup for one syllable after the other.
  if (!fEntries.empty() && fEntries.back().lookup == lookup) return fEntries.back();
  const auto entry = std::find_if(fEntries.begin(), fEntries.end(),
                                  [&](const Entry& planned) { return planned.lookup == lookup; });
  return entry != fEntries.end() ? *entry : fEntries.emplace_back(Entry{lookup, {}, {}});
}

void GlyphLookups::AddLookup(PlannedLookup lookup) { EntryOf(lookup); }

template <bool kMerges>
void GlyphLookups::SetLookupInRange(PlannedLookup lookup, PLRange glyphs, PLRange syllable) {
  auto& [planned, ranges, syllables] = EntryOf(lookup);
  if (!ranges.empty()) {
    PLRange& last = ranges.back();
    if (IsOpenEnded(last) || last == glyphs) return;
    if (kMerges && Merge(last, glyphs)) return;
  }
  ranges.push_back(glyphs);
  syllables.push_back(syllable);
}
template void GlyphLookups::SetLookupInRange<false>(PlannedLookup, PLRange, PLRange);
template void GlyphLookups::SetLookupInRange<true>(PlannedLookup, PLRange, PLRange);

void GlyphLookups::SortLookups() {
  std::sort(fEntries.begin(), fEntries.end(),
            [](const Entry& a, const Entry& b) { return a.lookup < b.lookup; });
}

// Deleted glyphs keep their places, so that only growth moves what follows.
void GlyphLookups::Substituted(PLRange replaced, PLIndex count) {
  const PLIndex growth = count - replaced.length;
  if (growth <= 0) return;
  const auto adjust = [&](PLRange& range) {
    if (range.contains(replaced.location) || (replaced.contains(range.location) && range.length > 0)) {
      range.length += growth;
    } else if (range.location > replaced.location) {
      range.location += growth;
    }
  };
  for (Entry& entry : fEntries) {
    std::ranges::for_each(entry.ranges, adjust);
    std::ranges::for_each(entry.syllables, adjust);
  }
}

}  // namespace OTL
