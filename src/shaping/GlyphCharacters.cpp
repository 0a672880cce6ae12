// The characters that glyphs of a view stand for.
#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "shaping/TRunGlue.h"

bool TRunGlue::FilterSurrogates(const TCharStream& text, const TInlineVector<PLIndex, 30>* known) {
  if (fSurrogates != 0) return fSurrogates > 0;
  TInlineVector<PLIndex, 30> found;  // ascending
  if (known) {
    found = *known;
  } else {
    TCharStreamIterator characters(text);
    const PLRange range = CharRange();
    for (PLIndex i = range.location; i < range.end(); ++i)
      if (characters.GetFullChar(i) > 0xFFFF) found.push_back(i);
  }
  fSurrogates = found.empty() ? -1 : 1;
  if (found.empty()) return false;

  if (fLine) {
    const PLIndex runs = fLine->RunCount();
    fLine->DeleteChars(PLIndex(found.size()), found.data());
    const PLIndex gone = runs - fLine->RunCount();
    fLevelRange.length -= gone;
    SetRunRange({fFirstRun, fRunCount - gone});
    return true;
  }
  PLIndex kept = 0;
  for (PLIndex i = 0; i < length(); ++i) {
    if (std::binary_search(found.begin(), found.end(), GetStringIndex(i))) continue;
    if (kept != i) SetGlyphEntry(kept, GetGlyphEntry(i));
    ++kept;
  }
  const PLIndex gone = length() - kept;
  for (PLIndex i = kept; i < length(); ++i) {
    SetStringIndex(i, -1);
    Delete(i);
  }
  if (resizeCallback)
    resizeCallback({fShift + length(), -gone}, fGlyphs, fAdvances, fPositions, fStringIndices);
  fGlyphCount -= gone;
  fWindowEnd -= gone;
  return true;
}
