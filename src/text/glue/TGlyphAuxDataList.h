// Side data of a shaping pass for each glyph: its features, character class and syllable.
#pragma once

#include <plinth/PLBase.h>

#include <algorithm>
#include <cstdint>

#include "core/TInlineVector.h"

struct TGlyphAuxDataListEntry {
  const uint32_t* features = nullptr;  // tags up to a 0, in a static table; null: none
  uint32_t classWord = 0;              // what kind of character it is, in the terms of its script's engine
  uint32_t syllable = 0;               // neighbouring syllables have different numbers; 0: none
};

// A gap buffer: entries are inserted in constant time as long as that goes through the text in order.
class TGlyphAuxDataList {
 public:
  using Entry = TGlyphAuxDataListEntry;

  size_t size() const { return fEntries.size() - fGapLength; }
  Entry& operator[](size_t index) { return fEntries[SlotOf(index)]; }
  const Entry& operator[](size_t index) const { return fEntries[SlotOf(index)]; }

  template <class Visit>
  void ForEachSyllable(const Visit& visit) const {
    for (size_t start = 0, end; start < size(); start = end) {
      for (end = start + 1; end < size() && (*this)[end].syllable == (*this)[start].syllable;) ++end;
      visit(PLRange{PLIndex(start), PLIndex(end - start)});
    }
  }

  void resize(size_t count) {
    MoveGap(size());
    fEntries.resize(size());
    fEntries.resize(count);
    fGap = count;
    fGapLength = 0;
  }
  void insert(size_t index, size_t count, Entry entry) {
    MoveGap(index);
    if (fGapLength < count) {
      const size_t added = count + size() / 8;
      fEntries.insert(fEntries.begin() + fGap, added, Entry());
      fGapLength += added;
    }
    std::fill_n(fEntries.begin() + fGap, count, entry);
    fGap += count;
    fGapLength -= count;
  }
  void rotate(size_t first, size_t middle, size_t last) {
    if (fGap > first && fGap < last) MoveGap(last);
    Entry* const entries = fEntries.data() + (SlotOf(first) - first);
    std::rotate(entries + first, entries + middle, entries + last);
  }

 private:
  size_t SlotOf(size_t index) const { return index < fGap ? index : index + fGapLength; }
  void MoveGap(size_t index) {
    Entry* const entries = fEntries.data();
    if (fGapLength > 0 && index < fGap) {
      std::copy_backward(entries + index, entries + fGap, entries + fGap + fGapLength);
    } else if (fGapLength > 0) {
      std::copy(entries + fGap + fGapLength, entries + index + fGapLength, entries + fGap);
    }
    fGap = index;
  }

  TInlineVector<Entry, 30> fEntries;
  size_t fGap = 0, fGapLength = 0;
};
