// Inserts glyphs during shaping, with a gap buffer for long runs.
#include <algorithm>

#include "text/glue/TRunGlue.h"

// In the current run, or in the client's arrays. These are as they were when the client refuses.
bool TRunGlue::OpenSlots(PLRange slots) {
  // From an index of the view to a slot of the arrays.
  slots.location = std::max(slots.location + fShift, PLIndex(0));
  if (fLine) {
    fRun->storageRange.InsertGlyphs(slots);
    return true;
  }
  if (!resizeCallback || !resizeCallback(slots, fGlyphs, fAdvances, fPositions, fStringIndices)) return false;
  if (fProps.words) {
    fProps.own.insert(fProps.own.begin() + slots.location, size_t(slots.length), 0u);
    // The insertion may have moved the vector's memory, so the pointer is taken again.
    fProps.words = fProps.own.data();
    return true;
  }
  // One bit for each glyph, rounded up to whole bytes: 10 glyphs and 3 new ones take 2. The glyph
  // count is still the old one here, as InsertedGlyphs raises it later.
  fDeletedBits.resize(size_t(fGlyphCount + slots.length + 7) / 8);
  // From the end down, so that no bit is overwritten before it has been moved.
  for (PLIndex slot = fGlyphCount - 1; slot >= slots.location; --slot)
    SetDeletedGlyphsBit(slot + slots.length, DeletedBit(slot));
  for (PLIndex slot = slots.location; slot < slots.end(); ++slot) SetDeletedGlyphsBit(slot, false);
  return true;
}

// --- The gap in a long run

void TRunGlue::SelectSideOfGap(PLIndex index) {
  // The window is narrowed to one side of the gap, where adding fShift to an index gives its slot.
  // In a run that starts at 100 with a gap of 4 slots at slot 10, glyph 109 is in slot 9 and glyph
  // 110 in slot 14.
  const PLIndex gap = fRunStart + fGap.slots.location;
  const bool isBefore = index < gap;
  fWindowStart = isBefore ? fRunStart : gap;
  fWindowEnd = isBefore ? gap : fRunEnd;
  fShift = (isBefore ? 0 : fGap.slots.length) - fRunStart;
}

// In front of a glyph of the current run. The window holds those before it then.
void TRunGlue::MoveGap(PLIndex index) {
  const PLIndex slot = index - fRunStart;
  const auto [gap, length] = fGap.slots;
  // Just the glyphs between the old place and the new one move. When a gap of 4 goes from slot 10
  // to slot 7, the glyphs in 7 to 9 move to 11 to 13.
  if (slot < gap) fRun->storageRange.MoveGlyphs({slot, gap - slot}, slot + length);
  if (slot > gap) fRun->storageRange.MoveGlyphs({gap + length, slot - gap}, gap);
  fGap.slots.location = slot;
  SelectSideOfGap(index - 1);
}

void TRunGlue::CloseGap() {
  if (!fGap.run) return;
  // The gap's run is cleared before EnterRun, which would otherwise end the window at the gap
  // again.
  std::exchange(fGap.run, nullptr)->storageRange.RemoveSlots(fGap.slots);
  EnterRun(fRunIndex, fRunStart);
}

// For new glyphs of the current run. False where it is as quick to move the later ones.
bool TRunGlue::TakeSlotsFromGap(PLRange glyphs) {
  constexpr PLIndex kFewGlyphs = 128;
  if (!fLine || !fGap.isAllowed) return false;
  TStorageRange& storage = fRun->storageRange;
  if (fRun != fGap.run) {
    // A new gap needs at least 128 glyphs from the insertion to the end of the run. A run that has
    // the gap already keeps using it, however few follow.
    if (fRunEnd - glyphs.location < kFewGlyphs || !storage.Has(TStorageRange::kNative)) return false;
    // There is one gap for the whole view, so the one in another run is closed first.
    CloseGap();
    fGap.run = fRun;
    fGap.slots = {glyphs.location - fRunStart, 0};
  }
  MoveGap(glyphs.location);
  if (fGap.slots.length < glyphs.length) {
    // An eighth of the run is added as a reserve. In a run of 800 slots, one new glyph opens 101,
    // and the 100 left over serve later insertions without moving the rest of the run.
    const PLIndex added = glyphs.length + storage.Length() / 8;
    storage.InsertGlyphs({fGap.slots.location, added});
    fGap.slots.length += added;
  }
  storage.ClearSlots({fGap.slots.location, glyphs.length});
  fGap.slots = {fGap.slots.location + glyphs.length, fGap.slots.length - glyphs.length};
  return true;
}

// --- Inserting

bool TRunGlue::InsertGlyphs(PLRange range) {
  CloseGap();
  // An insertion at the very end has no glyph at its index, so the last glyph's run is chosen and
  // grows.
  FocusOnIndex(std::min(range.location, length() - 1));
  if (fLine && fRun != fDetachedRun) {
    fRun->storageRange.DetachStorage();
    fDetachedRun = fRun;
  }
  if (!OpenSlots(range)) return false;
  InsertedGlyphs(range.length);
  if (auxData && PLIndex(auxData->size()) >= range.location)
    auxData->insert(size_t(range.location), size_t(range.length), {});
  return true;
}

bool TRunGlue::DoGlyphInsertion(const uint16_t* glyphs, PLIndex count, const Insertion& insertion) {
  if ((!fLine && !resizeCallback) || insertion.source < 0 || length() == 0) return false;
  constexpr uint32_t kNotInherited =
      kGlyphUnsafeToBreakAfter | kGlyphCombiningMark | kGlyphBesideInsertion | kGlyphFormerMark;
  const PLIndex source = std::min(insertion.source, length() - 1);
  // Read before slots are opened, since the source may lie behind them and have another index
  // afterwards.
  const PLIndex character = GetStringIndex(source);
  const uint32_t inherited = GetGlyphProps(source) & ~kNotInherited;
  if (!(inherited & (kGlyphInsertedAsKashida | kGlyphInserted)))
    SetGlyphProps(source, inherited | kGlyphBesideInsertion);

  FocusOnIndex(insertion.at);
  const PLIndex first = insertion.before ? insertion.at : insertion.at + 1;
  // The place must touch the window around insertion.at. The flag lets the caller tell this
  // failure from a client that refuses to resize.
  if (first < 0 || first > fWindowEnd) {
    if (insertion.isOutOfRange) *insertion.isOutOfRange = true;
    return false;
  }
  if (fLine) fRun->storageRange.DetachStorageIfShared();
  if (!TakeSlotsFromGap({first, count}) && !OpenSlots({first, count})) return false;
  InsertedGlyphs(count);
  if (auxData && source < PLIndex(auxData->size()) && first <= PLIndex(auxData->size()))
    auxData->insert(size_t(first), size_t(count), (*auxData)[size_t(source)]);

  // Copies of a deleted glyph are themselves visible.
  const uint32_t props = (inherited & ~uint32_t(kGlyphDeleted)) |
                         (insertion.asKashida ? kGlyphInsertedAsKashida : kGlyphInserted);
  const bool numbersComponents = !(props & kGlyphLigatureMask) && !insertion.keepsComponents;
  for (PLIndex i = 0; i < count; ++i) {
    // Components are numbered from 1 in the order of the text. Three glyphs get 1, 2, 3 from left
    // to right and 3, 2, 1 in right-to-left text. The number has four bits, so the sixteenth glyph
    // gets 0.
    const auto component = uint32_t(fDirection > 0 ? i + 1 : count - i) % 16;
    SetGlyphProps(first + i,
                  numbersComponents ? (props & 0xFFFFFF) | component << kGlyphComponentShift : props);
    SetOrigin(first + i, {});
    SetStringIndex(first + i, character);
    SetAttachmentCount(first + i, 0);
    SetGlyphID(first + i, glyphs[i]);
  }
  if (fLine) {
    // A copy beside its source merely repeats a character, while one placed elsewhere breaks the
    // order. The maximum keeps a run from going back to a lesser state.
    const bool isMoved = insertion.source != insertion.at;
    fRun->glyphOrder =
        std::max(fRun->glyphOrder, isMoved ? TRun::GlyphOrder::NonMonotonic : TRun::GlyphOrder::Repeats);
  }
  return true;
}
