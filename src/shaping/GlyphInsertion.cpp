// Glyphs that shaping adds to a text.
#include <algorithm>

#include "shaping/TRunGlue.h"

// In the current run, or in the client's arrays. These are as they were when the client refuses.
bool TRunGlue::OpenSlots(PLRange slots) {
  slots.location = std::max(slots.location + fShift, PLIndex(0));
  if (fLine) {
    fRun->storageRange.InsertGlyphs(slots);
    return true;
  }
  if (!resizeCallback || !resizeCallback(slots, fGlyphs, fAdvances, fPositions, fStringIndices)) return false;
  if (fProps.words) {
    fProps.own.insert(fProps.own.begin() + slots.location, size_t(slots.length), 0u);
    fProps.words = fProps.own.data();
    return true;
  }
  fDeletedBits.resize(size_t(fGlyphCount + slots.length + 7) / 8);
  for (PLIndex slot = fGlyphCount - 1; slot >= slots.location; --slot)
    SetDeletedGlyphsBit(slot + slots.length, DeletedBit(slot));
  for (PLIndex slot = slots.location; slot < slots.end(); ++slot) SetDeletedGlyphsBit(slot, false);
  return true;
}

bool TRunGlue::InsertGlyphs(PLRange range) {
  FocusOnIndex(std::min(range.location, length() - 1));
  if (fLine && fRun != fDetachedRun) {
    fRun->storageRange.DetachStorage();
    fDetachedRun = fRun;
  }
  if (!OpenSlots(range)) return false;
  InsertedGlyphs(range.length);
  if (auxData && PLIndex(auxData->size()) >= range.location)
    auxData->insert(auxData->begin() + range.location, size_t(range.length), {});
  return true;
}

bool TRunGlue::DoGlyphInsertion(const uint16_t* glyphs, PLIndex count, const Insertion& insertion) {
  if ((!fLine && !resizeCallback) || insertion.source < 0 || length() == 0) return false;
  constexpr uint32_t kNotInherited =
      kGlyphUnsafeToBreakAfter | kGlyphCombiningMark | kGlyphBesideInsertion | kGlyphFormerMark;
  const PLIndex source = std::min(insertion.source, length() - 1);
  const PLIndex character = GetStringIndex(source);
  const uint32_t inherited = GetGlyphProps(source) & ~kNotInherited;
  if (!(inherited & (kGlyphInsertedAsKashida | kGlyphInserted)))
    SetGlyphProps(source, inherited | kGlyphBesideInsertion);

  FocusOnIndex(insertion.at);
  const PLIndex first = insertion.before ? insertion.at : insertion.at + 1;
  if (first < 0 || first > fWindowEnd) {
    if (insertion.isOutOfRange) *insertion.isOutOfRange = true;
    return false;
  }
  if (fLine) fRun->storageRange.DetachStorageIfShared();
  if (!OpenSlots({first, count})) return false;
  InsertedGlyphs(count);
  if (auxData && source < PLIndex(auxData->size()) && first <= PLIndex(auxData->size()))
    auxData->insert(auxData->begin() + first, size_t(count), (*auxData)[size_t(source)]);

  const uint32_t props = (inherited & ~uint32_t(kGlyphDeleted)) |
                         (insertion.asKashida ? kGlyphInsertedAsKashida : kGlyphInserted);
  const bool numbersComponents = !(props & kGlyphLigatureMask) && !insertion.keepsComponents;
  for (PLIndex i = 0; i < count; ++i) {
    const auto component = uint32_t(fDirection > 0 ? i + 1 : count - i) % 16;
    SetGlyphProps(first + i,
                  numbersComponents ? (props & 0xFFFFFF) | component << kGlyphComponentShift : props);
    SetOrigin(first + i, {});
    SetStringIndex(first + i, character);
    SetAttachmentCount(first + i, 0);
    SetGlyphID(first + i, glyphs[i]);
  }
  if (fLine) {
    const bool isMoved = insertion.source != insertion.at;
    fRun->glyphOrder =
        std::max(fRun->glyphOrder, isMoved ? TRun::GlyphOrder::NonMonotonic : TRun::GlyphOrder::Repeats);
  }
  return true;
}
