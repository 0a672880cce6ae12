#include "text/glue/TRunGlue.h"

#include <algorithm>
#include <cmath>

#include "faces/TBaseFont.h"

TRunGlue::TRunGlue(const QLFont* font, uint16_t* glyphs, DRSize* advances, PLIndex count,
                   PLIndex firstCharacter, DRPoint* positions, PLIndex* stringIndices)
    : fGlyphCount(count),
      fCharRange{firstCharacter, count},
      fWindowEnd(count),
      fGlyphs(glyphs),
      fStringIndices(stringIndices),
      fAdvances(advances),
      fPositions(positions),
      fDeletedBits(size_t(count + 7) / 8) {
  InitFont(font);
  defersAdvances = BaseFont().HasVariations();
  fIsVertical = Font().IsVertical();
  InitScale();
}

void TRunGlue::InitFont(QLFontRef font) {
  fFontHandle = font;
  fFontGlyphCount = BaseFont().GetGlyphCount();
  fJoiner = BaseFont().GetCachedSpaceAndJoinerGlyphs().joiner;
}

void TRunGlue::InitScale() {
  const StrikeMetrics& metrics = Font().InitStrikeMetrics();
  const DRPoint scale = metrics.scale;
  fScale = scale == DRPoint() ? Scale() : Scale{scale.x, scale.y, fIsVertical ? 0 : metrics.slant};
  if (fIsVertical) std::swap(fScale.x, fScale.y);
}

// --- Properties

void TRunGlue::SetDeletedGlyphsBit(PLIndex slot, bool isDeleted) {
  const auto bit = uint8_t(1 << slot % 8);
  uint8_t& bits = fDeletedBits[size_t(slot) / 8];
  bits = uint8_t(isDeleted ? bits | bit : bits & ~bit);
}

void TRunGlue::InitPropertiesFromDeletedGlyphs() {
  fProps.own.assign(size_t(fGlyphCount), 0);
  for (PLIndex slot = 0; slot < fGlyphCount; ++slot)
    if (DeletedBit(slot)) fProps.own[size_t(slot)] = kGlyphDeleted;
  fProps.words = fProps.own.data();
}

void TRunGlue::SetGlyphProps(PLIndex index, uint32_t props) {
  const PLIndex slot = Slot(index);
  if (fLine) {
    fRun->storageRange.SetProps(slot, props);
    return;
  }
  if (!fProps.words) {
    if ((props & ~uint32_t(kGlyphDeleted)) == 0) return SetDeletedGlyphsBit(slot, props);
    InitPropertiesFromDeletedGlyphs();
  }
  fProps.words[slot] = props;
}

void TRunGlue::OrGlyphProps(PLIndex index, uint32_t props) {
  const uint32_t old = GetGlyphProps(index);
  if ((old | props) != old) SetGlyphProps(index, old | props);
}

void TRunGlue::ClearGlyphCombiningMark(PLIndex index) {
  const uint32_t props = GetGlyphProps(index);
  if (props & kGlyphCombiningMark)
    SetGlyphProps(index, (props & ~uint32_t(kGlyphCombiningMark)) | kGlyphFormerMark);
}

void TRunGlue::ClearGlyphSafeToBreakAfter(PLIndex index) {
  if (fLine) OrGlyphProps(index, kGlyphUnsafeToBreakAfter);
}

void TRunGlue::ClearSafeToBreakAfter(PLRange glyphs) {
  if (!fLine || glyphs.length < 2) return;
  const PLIndex end = glyphs.end();
  const auto next = [&](PLIndex index) {
    return FindProps(index, end, [](uint32_t props) { return !(props & kGlyphDeleted); });
  };
  PLIndex left = next(glyphs.location);
  for (PLIndex right; left < end && (right = next(left + 1)) < end; left = right)
    ClearGlyphSafeToBreakAfter(fDirection > 0 ? left : right);
}

void TRunGlue::Tie(PLRange glyphs) {
  if (!fLine) return;
  const PLIndex first = glyphs.location + (fDirection < 0);
  for (PLIndex i = first; i < first + glyphs.length - 1; ++i) OrGlyphProps(i, kGlyphTiedToNext);
}

// --- Positions

DRSize TRunGlue::GetAdvance(PLIndex index) {
  const PLIndex slot = Slot(index);
  return fLine ? fRun->storageRange.AdvanceAt(slot) : fAdvances[slot];
}

void TRunGlue::SetAdvance(PLIndex index, DRSize advance) {
  const PLIndex slot = Slot(index);
  if (fLine) {
    fRun->storageRange.SetAdvance(slot, advance);
  } else {
    fAdvances[slot] = advance;
  }
}

DRPoint TRunGlue::GetOrigin(PLIndex index) {
  const PLIndex slot = Slot(index);
  if (fLine) return fRun->storageRange.OriginAt(slot);
  return fPositions ? fPositions[slot] : DRPoint();
}

void TRunGlue::SetOrigin(PLIndex index, DRPoint origin) {
  const PLIndex slot = Slot(index);
  if (fLine) {
    fRun->storageRange.SetOrigin(slot, origin);
    fRun->NoteCrossStreamPosition(origin.y);
  } else if (fPositions) {
    fPositions[slot] = origin;
  }
}

DRSize TRunGlue::GetUnscaledAdvance(PLIndex index) {
  const DRSize advance = GetAdvance(index);
  const Scale scale = GetLineScale();
  return {advance.width / scale.x, advance.height / scale.y};
}

DRPoint TRunGlue::GetUnscaledPosition(PLIndex index) {
  const Scale scale = GetLineScale();
  if (KeepsOrigins()) {
    const DRPoint origin = GetOrigin(index);
    const double y = origin.y / scale.y;
    return {(origin.x - y * scale.slant) / scale.x, y};
  }
  const auto found = deltas->find(index);
  return found == deltas->end() ? DRPoint() : found->second;
}

void TRunGlue::SetUnscaledPosition(PLIndex index, DRPoint position) {
  const Scale scale = GetLineScale();
  if (KeepsOrigins()) return SetOrigin(index, scale(position));
  (*deltas)[index] = position;
}

void TRunGlue::AttachMark(PLIndex mark, PLIndex to, DRPoint distance) {
  if (fAttachments.empty()) fAttachments.assign(size_t(length()), -1);
  fAttachments[size_t(mark)] = to;
  SetUnscaledPosition(mark, distance);
}

// In the order of the text, so that a mark on a mark finds that one in its place.
std::vector<PLIndex> TRunGlue::PlaceAttachedMarks() {
  std::vector<PLIndex> attachments = std::exchange(fAttachments, {});
  if (attachments.empty() || !KeepsOrigins()) return {};
  const PLIndex count = length();
  // The advance of a few glyphs is summed up by itself, so that it is the same wherever they stand. For many
  // marks on one letter all sums are kept.
  constexpr PLIndex kFewGlyphs = 32;
  std::vector<DRSize> pens;  // before each glyph
  const auto advanceOf = [&](PLIndex first, PLIndex end) {
    DRSize sum;
    const auto add = [&](PLIndex i) {
      const DRSize advance = GetAdvance(i);
      sum = {sum.width + advance.width, sum.height + advance.height};
    };
    if (end - first <= kFewGlyphs) {
      for (PLIndex i = first; i < end; ++i) add(i);
      return sum;
    }
    for (PLIndex i = PLIndex(pens.size()); i < count; ++i) {
      pens.push_back(sum);
      add(i);
    }
    const DRSize &from = pens[size_t(first)], &to = pens[size_t(end)];
    return DRSize{to.width - from.width, to.height - from.height};
  };
  for (PLIndex step = 0; step < count; ++step) {
    const PLIndex mark = fDirection > 0 ? step : count - 1 - step, lower = attachments[size_t(mark)];
    if (lower < 0) continue;
    const DRSize advance = advanceOf(std::min(mark, lower), std::max(mark, lower));
    const double sign = mark > lower ? -1 : 1;
    const DRPoint distance = GetOrigin(mark), origin = GetOrigin(lower);
    SetOrigin(mark,
              {distance.x + origin.x + sign * advance.width, distance.y + origin.y + sign * advance.height});
  }
  return attachments;
}

void TRunGlue::TGlyph::AdjustXPositionBy(double delta) {
  const DRPoint position = fView->GetUnscaledPosition(fIndex);
  fView->SetUnscaledPosition(fIndex, fView->fIsVertical ? DRPoint{position.x, position.y + delta}
                                                        : DRPoint{position.x + delta, position.y});
}

// In vertical text what is above lies behind.
void TRunGlue::TGlyph::AdjustYPositionBy(double delta) {
  const DRPoint position = fView->GetUnscaledPosition(fIndex);
  fView->SetUnscaledPosition(fIndex, fView->fIsVertical ? DRPoint{position.x - delta, position.y}
                                                        : DRPoint{position.x, position.y + delta});
}

bool TRunGlue::AdvanceInitialAdvance(DRSize by) {
  if (KeepsOrigins()) {
    if (length() == 0) return false;
    const DRSize advance = GetAdvance(0);
    const DRPoint origin = GetOrigin(0);
    SetAdvance(0, {advance.width + by.width, advance.height + by.height});
    SetOrigin(0, {origin.x + by.width, origin.y + by.height});
    return true;
  }
  if (std::isinf(initialAdvance.width)) return false;
  initialAdvance = {initialAdvance.width + by.width, initialAdvance.height + by.height};
  return true;
}

// --- Characters

// A glyph of the current run has come to stand for it.
void TRunGlue::CoverCharacter(PLIndex character) {
  if (fRun->stringRange.contains(character)) return;
  CloseGap();
  fRun->stringRange = ActualCharRangeForStorage(fRun->storageRange);
}

void TRunGlue::SetStringIndex(PLIndex index, PLIndex stringIndex) {
  const PLIndex slot = Slot(index);
  if (fLine) {
    fRun->storageRange.SetStringIndex(slot, stringIndex);
    CoverCharacter(stringIndex);
  } else if (fStringIndices) {
    fStringIndices[slot] = stringIndex;
  }
}

void TRunGlue::SetAttachmentCount(PLIndex index, PLIndex count) {
  const PLIndex slot = Slot(index);
  if (fLine) fRun->storageRange.SetAttachmentCount(slot, count);
}

PLRange TRunGlue::ActualCharRangeForStorage(const TStorageRange& glyphs) {
  if (glyphs.Length() == 0) return {};
  const PLIndex* const indices = glyphs.Storage()->_stringIndices + glyphs.Start();
  const auto [first, last] = std::minmax_element(indices, indices + glyphs.Length());
  return {*first, *last + 1 + glyphs.AttachmentCountAt(last - indices) - *first};
}

// --- Substituting glyphs

void TRunGlue::SetGlyphID(PLIndex index, uint16_t glyph) {
  if (glyph == kNoGlyph) return Delete(index);
  fCoverage ? fCoverage->Add(glyph) : fFilters.Add(glyph);
  const PLIndex slot = Slot(index);
  if (fLine) {
    TStorageRange& glyphs = fRun->storageRange;
    glyphs.SetGlyphID(slot, glyph);
    if (defersAdvances.value_or(false)) {
      fAdvancesAreStale = true;
      glyphs.SetProps(slot, glyphs.PropsAt(slot) | kGlyphRemeasure);
    } else {
      glyphs.ResetAdvance(slot, fRun->Font(), fRun->attributes.GetRenderingStyle());
    }
  } else {
    fGlyphs[slot] = glyph;
    fAdvances[slot] = {};
    Font().GetUnsummedAdvancesForGlyphs(&glyph, &fAdvances[slot].width, AdvanceStride::Sizes, 1,
                                        kQLFontOrientationDefault);
  }
  ClearGlyphCombiningMark(index);
}

void TRunGlue::Delete(PLIndex index, uint32_t props) {
  const PLIndex slot = Slot(index);
  if (fLine) {
    fRun->storageRange.SetGlyphID(slot, kNoGlyph);
    fRun->storageRange.SetAdvance(slot, {});
  } else {
    fGlyphs[slot] = kNoGlyph;
    fAdvances[slot] = {};
    if (!fProps.words) return SetDeletedGlyphsBit(slot, true);
  }
  ClearGlyphCombiningMark(index);
  OrGlyphProps(index, props | kGlyphDeleted);
}

GlyphEntry TRunGlue::GetGlyphEntry(PLIndex index) {
  const PLIndex slot = Slot(index);
  if (fLine) return fRun->storageRange.GetGlyphEntry(slot);
  return {GetGlyphID(index), GetAdvance(index), GetGlyphProps(index), GetStringIndex(index), 0,
          GetOrigin(index)};
}

void TRunGlue::SetGlyphEntry(PLIndex index, const GlyphEntry& entry) {
  const PLIndex slot = Slot(index);
  if (fLine) {
    fRun->storageRange.SetGlyphEntry(slot, entry);
    fRun->glyphOrder = TRun::GlyphOrder::NonMonotonic;
    CoverCharacter(entry.stringIndex);
    return;
  }
  fGlyphs[slot] = entry.glyph;
  SetAdvance(index, entry.advance);
  SetGlyphProps(index, entry.props);
  SetStringIndex(index, entry.stringIndex);
  SetOrigin(index, entry.origin);
}

// What a joiner left behind takes no room, also when the line was measured again since.
bool TRunGlue::FilterJoiners() {
  bool found = false;
  for (PLIndex index = 0; index < length(); index = fWindowEnd) {
    Slot(index);
    if (BaseFont().IsTailguard()) continue;
    const TBaseFont::SpaceAndJoinerGlyphs& known = BaseFont().GetCachedSpaceAndJoinerGlyphs();
    const OTL::GlyphSet::View unseen = known.unseen.view();
    const bool isMeasuredAgain = !fLine || !fRun->storageRange.Has(TStorageRange::kNative);
    if (!isMeasuredAgain && fCoverage && !fCoverage->SharesAny(unseen)) continue;
    for (PLIndex i = fWindowStart; i < fWindowEnd; ++i) {
      const uint16_t glyph = fGlyphs[i + fShift];
      if (glyph == known.space) {
        if (IsDeleted(i)) SetAdvance(i, {});
      } else if (unseen.Has(glyph) && !IsDeleted(i)) {
        FilterJoiner(i, known.space);
        found = true;
      }
    }
  }
  return found;
}

void TRunGlue::FilterJoiner(PLIndex index, uint16_t space) {
  if (space == 0) return Delete(index);
  SetGlyphID(index, space);
  SetAdvance(index, {});
  OrGlyphProps(index, kGlyphDeleted);
}

void TRunGlue::UpdateAdvancesIfNeeded() {
  if (defersAdvances) defersAdvances = false;
  if (!std::exchange(fAdvancesAreStale, false)) return;  // as those of a client never are
  for (PLIndex i = fFirstRun; i < fFirstRun + fRunCount; ++i) {
    TRun& run = fLine->RunAt(i);
    run.storageRange.UpdateAdvances(run.Font(), run.attributes.GetRenderingStyle());
  }
}

// --- Stretches of a client's glyphs

void TRunGlue::SetCharRange(PLRange characters) {
  if (fLine || !fStringIndices || characters == fCharRange) return;
  const auto isBefore = [&](PLIndex slot, PLIndex character) { return fStringIndices[slot] < character; };
  PLIndex slot = fDirection > 0 ? fShift : fShift + fWindowEnd - 1;
  const auto skipTo = [&](PLIndex character) {
    while (slot >= 0 && slot < fGlyphCount && isBefore(slot, character)) slot += fDirection;
    return slot;
  };
  const PLIndex first = skipTo(characters.location), end = skipTo(characters.end());
  fShift = fDirection > 0 ? first : end + 1;
  fWindowEnd = std::abs(end - first);
  fCharRange = characters;
  fSurrogates = 0;
}

int32_t TRunGlue::NarrowToScript(PLRange& characters) const {
  const auto next = std::ranges::upper_bound(scriptRanges, characters.location, {}, &ScriptStart::character);
  if (next == scriptRanges.begin()) return USCRIPT_INVALID_CODE;
  if (next != scriptRanges.end())
    characters.length = std::min(characters.end(), next->character) - characters.location;
  return next[-1].script;
}

void TRunGlue::ResetCharRange(PLRange characters) {
  fShift = 0;
  fWindowEnd = fGlyphCount;
  fCharRange = characters;
}

// --- Which glyphs there are

// For so many glyphs it pays to clear a bit for each of the font's.
[[gnu::noinline]] static void AddManyGlyphs(std::span<const uint16_t> glyphs, OTL::PresentGlyphs& present) {
  OTL::AllGlyphBits bits{};
  for (const uint16_t glyph : glyphs) bits[glyph / 64u] |= uint64_t(1) << glyph % 64;
  OTL::ForEachGlyph(bits, [&](uint16_t glyph) { present.Add(glyph); });
}

void TRunGlue::DetermineCoverage(OTL::PresentGlyphs* present) {
  constexpr PLIndex kLongRun = 2048;
  fCoverage = present;
  const auto note = [&](const uint16_t* first, PLIndex count) {
    const std::span glyphs(first, size_t(count));
    if (present) return count < kLongRun ? present->Add(glyphs) : AddManyGlyphs(glyphs, *present);
    for (const uint16_t glyph : glyphs) fFilters.Add(glyph);
  };
  if (fLine) {
    for (PLIndex i = fFirstRun; i < fFirstRun + fRunCount; ++i) {
      const TStorageRange& glyphs = fLine->RunAt(i).storageRange;
      note(glyphs.Storage()->_glyphs + glyphs.Start(), glyphs.Length());
    }
  } else {
    note(fGlyphs + fShift, length());
  }
}

bool TRunGlue::CoveredByBitmap(TableView bitmap, PLRange runs) {
  const auto isCovered = [&](const uint16_t* glyphs, PLIndex count) {
    return std::any_of(glyphs, glyphs + count,
                       [&](uint16_t glyph) { return bitmap.u8(glyph / 8u) >> glyph % 8 & 1; });
  };
  if (!fLine) return isCovered(fGlyphs + fShift, length());
  for (PLIndex i = runs.location; i < runs.end(); ++i) {
    const TStorageRange& glyphs = fLine->RunAt(i).storageRange;
    if (isCovered(glyphs.Storage()->_glyphs + glyphs.Start(), glyphs.Length())) return true;
  }
  return false;
}
