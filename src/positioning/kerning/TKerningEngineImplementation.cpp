/*
 * Collects the deltas that a kerning table yields and then moves the glyphs by them. HandleKern
 * only notes them, those along the line in a list and the cross-stream ones summed up by glyph.
 * MergeDeltas then drops what was overridden, applies first the one kind and then the other, and
 * last takes advances off deleted glyphs. Space belongs before the glyph of a delta, so
 * AddSpaceBefore gives it to the glyph in front, and fDeletedGlyphHasAdvance remembers whether
 * that was a deleted one.
 */
#include "positioning/kerning/TKerningEngineImplementation.h"

#include <array>
#include <ranges>

#include "faces/TBaseFont.h"
#include "platform/plinth/PLLog.h"
#include "positioning/GlyphProperties.h"

TKerningEngineImplementation::TKerningEngineImplementation(TRunGlue& glyphs)
    : fGlyphs(glyphs), fFont(glyphs.Font()), fLength(glyphs.length()), fScale(glyphs.GetLineScale()) {}

void TKerningEngineImplementation::Invalidate(uint32_t tag, const char* what) const {
  PLLog(PLLogLevel::Warning, "Quillet: Invalid %s In %@", what, fFont.DebugDescription().get());
  fFont.GetBaseFont()->InvalidateTable(tag);
}

namespace {

constexpr size_t kMostIndices = 64;  // each may take 256 KB, for a subtable of a few bytes

struct KerningIndices final : FaceCache {
  std::array<TPublished<std::unique_ptr<uint16_t[]>>, kMostIndices> bySubtable;
};

}  // namespace

// Subtables from number 64 on do without an index. The face keeps each index by number alone, so a
// subtable must come with the same number every time, or it would be searched with the index of
// another.
void TKerningEngineImplementation::IndexPairs(KerningPairs& pairs, size_t number) const {
  if (number >= kMostIndices || !pairs.CanBeIndexed()) return;
  const TBaseFont& face = *fFont.GetBaseFont();
  const auto glyphCount = size_t(face.GetGlyphCount());
  const auto& index = face.Cache<KerningIndices>(FaceCache::kKerningIndices).bySubtable[number];
  pairs.UseIndex(index.get([&] { return pairs.MakeIndex(glyphCount); }), glyphCount);
}

// --- Noting deltas

void TKerningEngineImplementation::HandleKern(PLIndex index, int16_t value) {
  constexpr int16_t kCrossStreamReset = INT16_MIN;
  constexpr size_t kMostDeltasPerGlyph = 256;  // on average; only a hostile table gets there
  if (!IsGlyph(index)) return;
  const auto amount = int16_t(value * fRules.multiplier);
  if (!fRules.isCrossStream) {
    // A view of 10 glyphs holds up to 2560 deltas; those after that are dropped.
    if (fXDeltas.size() >= kMostDeltasPerGlyph * size_t(fLength)) return;
    fXDeltas.push_back({index, amount, fRules.overrides});
    fHasOverrides |= fRules.overrides;
  } else if (amount == kCrossStreamReset) {
    HandleCrossStreamReset(index);
  } else {
    int16_t& sum = fYDeltas[index].amount;
    // Deltas of 30 and 20 make 50, or just 20 when the second one overrides.
    sum = fRules.overrides ? amount : int16_t(sum + amount);
  }
}

void TKerningEngineImplementation::HandleCrossStreamReset(PLIndex index) {
  // Wipes what was summed up for the glyph. Deltas that follow add to 0 and so count from the
  // baseline.
  if (IsGlyph(index)) fYDeltas[index] = {0, true};
}

// --- Moving the glyphs

bool TKerningEngineImplementation::MergeDeltas(SyncState& sync) {
  if (fXDeltas.empty() && fYDeltas.empty()) return true;
  sync.changed = true;
  if (fHasOverrides) RemoveOverriddenDeltas();
  return MergeXDeltas() && MergeYDeltas() && (!fDeletedGlyphHasAdvance || TransferDeletedAdvances());
}

void TKerningEngineImplementation::RemoveOverriddenDeltas() {
  std::vector<bool> isOverridden(size_t(fLength), false);
  auto kept = fXDeltas.end();
  // Read from the end, so that an override hides the earlier deltas of its glyph: of 10, then 20
  // that overrides, then 5, the last two stay. What is kept is written at or behind the place
  // being read, so no unread entry is lost.
  for (const TVXTDeltaXListEntry delta : std::views::reverse(fXDeltas)) {
    if (isOverridden[size_t(delta.index)]) continue;
    isOverridden[size_t(delta.index)] = delta.overrides;
    *--kept = delta;
  }
  fXDeltas.erase(fXDeltas.begin(), kept);
}

bool TKerningEngineImplementation::MergeXDeltas() {
  const TVXTPropTable properties = ReadGlyphProperties(fFont);
  for (size_t i = 0; i < fXDeltas.size(); ++i) {
    const TVXTDeltaXListEntry& delta = fXDeltas[i];
    const TRunGlue::TGlyph glyph(fGlyphs, delta.index);
    if (delta.amount == 0 || glyph.IsDeleted()) continue;
    if (properties.GetPropertiesForGlyph(glyph.glyphID()) & TVXTPropTable::kFloats) continue;
    if (i + 1 < fXDeltas.size() && MoveMarkAlone(delta, fXDeltas[i + 1])) {
      // The second delta is used up together with the first.
      ++i;
    } else if (!AddSpaceBefore(delta.index, {delta.amount * fScale.x, 0})) {
      return false;
    }
  }
  return true;
}

// A delta on a combining mark that the next glyph takes back moves the mark and leaves the advances.
bool TKerningEngineImplementation::MoveMarkAlone(const TVXTDeltaXListEntry& first,
                                                 const TVXTDeltaXListEntry& second) {
  if (first.amount != -second.amount || first.index == second.index) return false;
  // The mark is the lower of the two, whichever was noted first: with -30 on a mark at 4 and 30 on
  // glyph 5, only the origin of glyph 4 moves, by -30 units.
  const TVXTDeltaXListEntry& mark = first.index < second.index ? first : second;
  if (!(fGlyphs.GetGlyphProps(mark.index) & (kGlyphCombiningMark | kGlyphFormerMark))) return false;
  for (PLIndex i = mark.index + 1; i < std::max(first.index, second.index); ++i)
    if (!TRunGlue::TGlyph(fGlyphs, i).IsDeleted()) return false;
  const DRPoint origin = fGlyphs.GetOrigin(mark.index);
  fGlyphs.SetOrigin(mark.index, {origin.x + mark.amount * fScale.x, origin.y});
  return true;
}

bool TKerningEngineImplementation::MergeYDeltas() {
  double offset = 0;  // from the baseline, in font units
  for (const auto& [index, delta] : fYDeltas) {
    if (TRunGlue::TGlyph(fGlyphs, index).IsDeleted()) continue;
    // Steps add up along the line until a reset: after a glyph raised by 100, a reset with amount
    // 0 makes a step of -100, back to the baseline.
    const double step = delta.amount - (delta.resets ? offset : 0);
    if (step == 0) continue;
    if (!AddSpaceBefore(index, {0, step * fScale.y})) return false;
    offset += step;
    PLIndex inRun = index;
    if (TRun* const run = fGlyphs.EditRun(&inRun)) run->NoteCrossStreamPosition(offset * fScale.y);
  }
  return true;
}

bool TKerningEngineImplementation::AddSpaceBefore(PLIndex index, DRSize space) {
  // The first glyph has none in front, so its space goes to the initial advance of the view.
  if (index == 0) return fGlyphs.AdvanceInitialAdvance(space);
  const DRSize advance = fGlyphs.GetAdvance(index - 1);
  fGlyphs.SetAdvance(index - 1, {advance.width + space.width, advance.height + space.height});
  fDeletedGlyphHasAdvance |= TRunGlue::TGlyph(fGlyphs, index - 1).IsDeleted();
  return true;
}

// Deleted glyphs must take no room, so the glyph before them gets it.
bool TKerningEngineImplementation::TransferDeletedAdvances() {
  DRSize carry;
  PLIndex firstLive = 0;
  // Goes backwards so that deleted glyphs in a row end up on the live one before them: a live
  // width of 10 followed by 2 and 1 on deleted glyphs becomes 13.
  for (PLIndex index = fLength - 1; index >= 0; --index) {
    if (TRunGlue::TGlyph(fGlyphs, index).IsDeleted()) {
      const DRSize advance = fGlyphs.GetAdvance(index);
      if (advance == DRSize()) continue;
      carry = {carry.width + advance.width, carry.height + advance.height};
      fGlyphs.SetAdvance(index, {});
    } else {
      if (carry != DRSize()) AddSpaceBefore(index + 1, std::exchange(carry, {}));
      firstLive = index;
    }
  }
  // What is left now comes from deleted glyphs in front of the first live one.
  if (carry == DRSize()) return true;
  if (!fGlyphs.KeepsOrigins()) return fGlyphs.AdvanceInitialAdvance(carry);
  // The view would give it to its first glyph, which is a deleted one.
  const DRPoint origin = fGlyphs.GetOrigin(firstLive);
  fGlyphs.SetOrigin(firstLive, {origin.x + carry.width, origin.y + carry.height});
  // The origin moves that one glyph only; its wider advance moves those after it as well.
  return AddSpaceBefore(firstLive + 1, carry);
}
