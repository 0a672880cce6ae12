// Maps the glyphs of a view to their characters, for composing combining marks.
#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "faces/CharacterClassifier.h"
#include "text/glue/TRunGlue.h"

// The answer is kept in fSurrogates: 0 is not yet known, 1 is found and -1 is none. The glyphs are
// therefore filtered on the first call, and later ones just repeat the answer. Known indexes must
// be ascending, since they are searched by halves below.
bool TRunGlue::FilterSurrogates(const TCharStream& text, const TInlineVector<PLIndex, 30>* known) {
  if (fSurrogates != 0) return fSurrogates > 0;
  TInlineVector<PLIndex, 30> found;  // ascending
  if (known) {
    found = *known;
  } else {
    TCharStreamIterator characters(text);
    const PLRange range = CharRange();
    for (PLIndex i = range.location; i < range.end(); ++i) {
      // A second half at the start has no first one here to stand for it.
      if (characters.GetFullChar(i) > 0xFFFF && i > range.location) found.push_back(i);
    }
  }
  fSurrogates = found.empty() ? -1 : 1;
  if (found.empty()) return false;

  if (fLine) {
    const PLIndex runs = fLine->RunCount();
    fLine->DeleteChars(PLIndex(found.size()), found.data());
    const PLIndex gone = runs - fLine->RunCount();
    // Runs that lost all their characters are gone from the line. The level range has to shrink
    // before SetRunRange, which uses it to find the first run of right-to-left text.
    fLevelRange.length -= gone;
    SetRunRange({fFirstRun, fRunCount - gone});
    return true;
  }
  // The glyphs behind the view move too, so that the client can drop the last ones.
  const PLIndex end = fGlyphCount - fShift;
  // The glyphs that stay close up over the others. With string indexes 0 1 2 3 and 1 found, the
  // entries of 2 and 3 move to places 1 and 2, and place 3 is left over.
  PLIndex kept = 0;
  for (PLIndex i = 0; i < end; ++i) {
    if (std::binary_search(found.begin(), found.end(), GetStringIndex(i))) continue;
    if (kept != i) SetGlyphEntry(kept, GetGlyphEntry(i));
    ++kept;
  }
  const PLIndex gone = end - kept;
  if (gone == 0) return true;
  // What is left over at the end still has old values, so it is marked as deleted and as belonging
  // to no character.
  for (PLIndex i = kept; i < end; ++i) {
    SetStringIndex(i, -1);
    Delete(i);
  }
  // A negative length, counted from the old end, tells the client how many glyphs to drop. So the
  // count is lowered after the call.
  if (resizeCallback) resizeCallback({fGlyphCount, -gone}, fGlyphs, fAdvances, fPositions, fStringIndices);
  fGlyphCount -= gone;
  fWindowEnd -= gone;
  return true;
}

// The client's glyphs are not told apart from marks, so that the text is encoded again.
void TRunGlue::InitPropertiesForCombining(const TCharStream& text) {
  if (fLine) return;
  // This must come first, because the classifier below writes to the property words.
  InitPropertiesFromDeletedGlyphs();
  fHasPropertiesForCombining = true;
  const PLRange range = CharRange();
  TCharStream::Buffer buffer;
  const char16_t* const characters = text.LazyCopyChars(range, buffer);
  // From here on each glyph slot stands for one UTF-16 unit of the text. Where the counts differ
  // that cannot hold, and the client's glyphs stay as they are.
  if (!characters || range.length == 0 || range.length != fGlyphCount) return;
  TInlineVector<PLIndex, 30> secondHalves;
  BaseFont().GetGlyphsForCharacters(characters, fGlyphs, range.length);
  Font().GetUnsummedAdvancesForGlyphs(fGlyphs, &fAdvances->width, AdvanceStride::Sizes, range.length,
                                      kQLFontOrientationDefault);
  CharacterClassifier classifier(BaseFont(), {fGlyphs, &fAdvances->width, AdvanceStride::Sizes, fProps.words},
                                 CharacterClassifier::Pairs::Split);
  classifier.Classify({characters, size_t(range.length)}, 0);
  DetermineCoverage(fCoverage);
  // The slots count from 0 and become string indexes here. Passing them on saves reading the text
  // a second time.
  for (const long slot : classifier.DeletedSlots()) secondHalves.push_back(range.location + slot);
  FilterSurrogates(text, &secondHalves);
}

// Finds the next mark and returns the characters from its base up to the next glyph that is
// neither a mark nor inserted. For a, b, a mark and c at 0 to 3, a search from 0 gives {1, 2}.
// Without a mark the range is empty and lies at the end.
PLRange TRunGlue::GetNextUncombinedCharRange(PLIndex from, bool* hasBase, int* direction) {
  if (fLine) return fLine->GetNextUncombinedCharRange(from, hasBase, direction);
  *hasBase = false;
  const PLIndex count = length(), end = CharRange().end();
  const auto isInserted = [&](PLIndex i) { return GetGlyphProps(i) & kGlyphInsertionGroup; };
  // The string indexes must be ascending for this search.
  PLIndex i = std::lower_bound(fStringIndices + fShift, fStringIndices + fShift + count, from) -
              (fStringIndices + fShift);
  PLIndex start = from;
  for (; i < count && !(GetGlyphProps(i) & kGlyphCombiningMark); ++i) {
    if (GetStringIndex(i) >= end) return {end, 0};
    if (IsDeleted(i)) continue;
    // A mark does not combine across a line break, so the base found before it is forgotten.
    if (GetGlyphProps(i) & kGlyphLineBreak) {
      *hasBase = false;
    } else if (!isInserted(i)) {
      *hasBase = true;
      start = GetStringIndex(i);
    }
  }
  if (i == count) {
    *hasBase = false;
    return {end, 0};
  }
  // A mark without a base begins the range itself.
  if (!*hasBase) start = GetStringIndex(i);
  while (i < count && GetStringIndex(i) < end && (GetGlyphProps(i) & kGlyphCombiningMark || isInserted(i)))
    ++i;
  return {start, (i < count ? std::min(GetStringIndex(i), end) : end) - start};
}

bool TRunGlue::GetMappedCharsInRange(PLRange range, TInlineVector<PLIndex, 30>& characters) {
  if (fLine) return fLine->GetMappedCharsInRange(range, characters);
  constexpr size_t kMost = 30;  // as runs have it
  characters.clear();
  const PLIndex* const first = fStringIndices + fShift;
  PLIndex i = std::lower_bound(first, first + length(), range.location) - first;
  for (; i < length() && first[i] < range.end(); ++i) {
    // Several glyphs of one character lie side by side, so comparing with the last one is enough
    // to list it once.
    if (IsDeleted(i) || (!characters.empty() && characters.back() == first[i])) continue;
    characters.push_back(first[i]);
    // By now the list has one entry too many, and the caller must not take it as complete.
    if (characters.size() > kMost) return false;
  }
  return true;
}
