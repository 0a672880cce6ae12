// Glyph reordering during shaping, as of a pre-base matra: rotates ranges of glyphs, within a run or across
// runs.
#include <algorithm>

#include "text/glue/TRunGlue.h"

void TRunGlue::MoveGlyphs(PLRange glyphs, PLIndex to) {
  // Slot may select another run and so change fShift, which is why it comes before the shift is
  // added to the target.
  const PLIndex from = Slot(glyphs.location);
  to += fShift;
  if (fLine) {
    fRun->storageRange.MoveGlyphs({from, glyphs.length}, to);
    return;
  }
  // Deleted bits are not moved below, so they have to become property words first.
  if (!fProps.words) InitPropertiesFromDeletedGlyphs();
  const auto move = [&](auto* values) {
    if (!values) return;
    auto* const first = values + from;
    // The ranges may overlap. Copying starts at the end that faces the target, so that no glyph is
    // overwritten before it is read. What lay at the target is lost unless the caller has saved
    // it.
    if (to < from) {
      std::copy(first, first + glyphs.length, values + to);
    } else {
      std::copy_backward(first, first + glyphs.length, values + to + glyphs.length);
    }
  };
  move(fGlyphs);
  move(fAdvances);
  move(fProps.words);
  move(fPositions);
  move(fStringIndices);
}

// Puts the glyphs from middle up to last in front of those from first. With 0, 3 and 4, the glyphs
// a b c d become d a b c. When first equals middle nothing moves, but the range still loses its
// combining marks.
void TRunGlue::Rotate(PLIndex first, PLIndex middle, PLIndex last, TGlyphAuxDataList* data) {
  if (first > middle || middle >= last) return;
  if (data && first < middle) data->rotate(size_t(first), size_t(middle), size_t(last));
  for (PLIndex i = first; i < last; ++i) ClearGlyphCombiningMark(i);
  if (first == middle) return;

  // The bounds of the run tested below are those of the run that holds middle.
  FocusOnIndex(middle);
  if (!fLine) {
    RotateEntries(first, middle, last);
  } else if (first >= fRunStart && last <= fRunEnd) {
    // A gap inside the range would split it into two windows. Behind the last glyph it is out of
    // the way, and one shift holds for the whole range.
    if (first < fWindowStart || last > fWindowEnd) MoveGap(last);
    RotateWithinRun(first, middle, last);
  } else {
    RotateRuns(first, middle, last);
  }
}

// The shorter part waits on a stack while the other one moves over.
void TRunGlue::RotateWithinRun(PLIndex first, PLIndex middle, PLIndex last) {
  TStorageRange& glyphs = fRun->storageRange;
  _QLGlyphStorage& storage = *glyphs.Storage();
  // The stack takes indexes of the whole storage, of which the run may be just a part.
  const PLIndex toStorage = fShift + glyphs.Start();
  const auto exchange = [&](PLRange waiting, PLRange moving, PLIndex movesTo, PLIndex waitsFor) {
    storage.initGlyphStack(waiting.length);
    for (PLIndex i = waiting.location; i < waiting.end(); ++i) storage.pushGlyph(i + toStorage);
    MoveGlyphs(moving, movesTo);
    // The last glyph pushed comes off first, so the places are filled from the end.
    for (PLIndex i = waitsFor + waiting.length; i-- > waitsFor;) storage.popGlyph(i + toStorage);
    storage.disposeGlyphStack();
  };
  const PLRange left{first, middle - first}, right{middle, last - middle};
  // With 0, 3 and 4, glyph 3 waits, glyphs 0 to 2 move to 1 to 3, and the waiting one goes to 0.
  if (left.length > right.length) {
    exchange(right, left, first + right.length, first);
  } else {
    exchange(left, right, first, first + right.length);
  }
  fRun->glyphOrder = TRun::GlyphOrder::NonMonotonic;
}

// Whole runs are reordered, so that each keeps the attributes of its characters. Glyphs that were inserted
// have no character to make a run of.
void TRunGlue::RotateRuns(PLIndex first, PLIndex middle, PLIndex last) {
  PLRange syllable{first, last - first};
  // The whole syllable gets runs of its own, not just the glyphs that move. Number 0 means that no
  // syllable is known, and the range stays as given.
  if (auxData && first < PLIndex(auxData->size()) && (*auxData)[size_t(first)].syllable != 0) {
    const uint32_t number = (*auxData)[size_t(first)].syllable;
    const auto isInside = [&](PLIndex i) {
      return i >= 0 && i < std::min(length(), PLIndex(auxData->size())) &&
             (*auxData)[size_t(i)].syllable == number;
    };
    while (isInside(syllable.location - 1)) syllable = {syllable.location - 1, syllable.length + 1};
    while (isInside(syllable.end())) ++syllable.length;
  }
  // Glyphs that have been moved in front of these already would leave two runs with the same characters.
  const PLIndex character = GetStringIndex(syllable.location);
  while (fDirection > 0 && syllable.location > 0 && GetStringIndex(syllable.location - 1) > character)
    syllable = {syllable.location - 1, syllable.length + 1};
  // Here the entries change places instead, and the runs with their attributes stay where they
  // are.
  for (PLIndex i = syllable.location; i < syllable.end(); ++i)
    if (GetGlyphProps(i) & kGlyphInsertionGroup) return RotateEntries(first, middle, last);

  GiveGlyphsRunsOfTheirOwn(syllable);
  const auto runOf = [&](PLIndex glyph) {
    PLIndex local;
    return PhysicalRunIndexWithGlyphIndex(glyph, &local);
  };
  // Looked up after the split, which has changed the numbers of the runs.
  const PLIndex lastRun = runOf(last - 1), middleRun = runOf(middle), firstRun = runOf(first);
  if (fDirection > 0) {
    fLine->RotateRuns(firstRun, middleRun, lastRun + 1);
  } else {
    // In right-to-left text later glyphs are in earlier runs, so the bounds change places. If
    // glyphs 0, 1 and 2 are in runs 2, 1 and 0, moving glyph 2 to the front calls RotateRuns(0, 1,
    // 3), and the view then reads 2, 0, 1.
    fLine->RotateRuns(lastRun, middleRun + 1, firstRun + 1);
  }
  EnterRun(fRunIndex, fRunStart);  // another run begins there now
}

void TRunGlue::GiveGlyphsRunsOfTheirOwn(PLRange glyphs) {
  TInlineVector<std::pair<PLIndex, PLIndex>, 30> inTextOrder;  // the character, its glyph
  for (PLIndex i = glyphs.location; i < glyphs.end(); ++i) inTextOrder.push_back({GetStringIndex(i), i});
  // Runs are split off in the order of the text, which differs from that of the glyphs in
  // right-to-left runs.
  std::sort(inTextOrder.begin(), inTextOrder.end());
  for (const auto& [character, glyph] : inTextOrder) {
    PLIndex local;
    // Looked up anew each time, since the split before may have moved the glyph to another run.
    PLIndex run = PhysicalRunIndexWithGlyphIndex(glyph, &local);
    const int added = fLine->SeparateCharWithGlyphIndex(&run, local);
    if (added == 0) continue;
    fLine->SetFlag(TLine::kLineBidi);
    // The view has to count the new runs before the next lookup, or its last glyphs would fall
    // outside it.
    UpdateForSplitRun(added);
  }
}

// Works across runs and in a client's arrays, since each entry is read and written through the
// view. Everything is read before the first write, because the places overlap.
void TRunGlue::RotateEntries(PLIndex first, PLIndex middle, PLIndex last) {
  TInlineVector<GlyphEntry, 30> entries;
  for (PLIndex i = first; i < last; ++i) entries.push_back(GetGlyphEntry(i));
  std::rotate(entries.begin(), entries.begin() + (middle - first), entries.end());
  for (PLIndex i = first; i < last; ++i) SetGlyphEntry(i, entries[size_t(i - first)]);
}

// Reverses the client's arrays as a whole, from their first slot and not from the start of the
// view. The direction is negated along with them, so a second call restores both.
void TRunGlue::ReorderGlyphs() {
  const auto reverse = [&](auto* values) {
    if (values) std::reverse(values, values + fGlyphCount);
  };
  if (!fProps.words) InitPropertiesFromDeletedGlyphs();
  reverse(fGlyphs);
  reverse(fAdvances);
  reverse(fProps.words);
  reverse(fPositions);
  reverse(fStringIndices);
  fDirection = -fDirection;
}
