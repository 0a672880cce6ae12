// The plan of a pass: which lookups are applied, in this order, and to which glyphs.
#pragma once

#include "fonts/tables/GCommon.h"

namespace OTL {

class GlyphLookups {
 public:
  struct Entry {
    PlannedLookup lookup;
    TInlineVector<PLRange, 4> ranges;     // glyphs of the view; a negative length reaches to its end
    TInlineVector<PLRange, 4> syllables;  // for each range, all that its rules see; length 0: the whole view
  };

  bool empty() const { return fEntries.empty(); }
  size_t size() const { return fEntries.size(); }
  const Entry& operator[](size_t index) const { return fEntries[index]; }
  void clear() { fEntries.clear(); }

  void AddLookup(PlannedLookup lookup);  // for no glyphs yet
  // A lookup keeps the place at which it was planned first. With merging, a range that touches the last
  // one of its lookup widens that one.
  template <bool kMerges>
  void SetLookupInRange(PlannedLookup lookup, PLRange glyphs, PLRange syllable = {});
  void SetLookupsInRange(const PlannedLookups& lookups, PLRange glyphs, PLRange syllable = {}) {
    for (const PlannedLookup& lookup : lookups) SetLookupInRange<false>(lookup, glyphs, syllable);
  }
  void SortLookups();  // into the order of the font

  // Keeps the plan right when more glyphs have taken the place of some.
  void Substituted(PLRange replaced, PLIndex count);

 private:
  Entry& EntryOf(PlannedLookup lookup);

  TInlineVector<Entry, 30> fEntries;
};

}  // namespace OTL
