#include "text/TStorageRange.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "fonts/TFont.h"
#include "platform/tracery/DRContext.h"
#include "text/MutableGlyphStorage.h"

namespace {

const _QLMutableGlyphStorage& ClientStorage(const _QLGlyphStorage* storage) {
  return static_cast<const _QLMutableGlyphStorage&>(*storage);
}

bool HasProp(const _QLGlyphStorage& storage, PLRange range, uint32_t prop) {
  const uint32_t* const first = storage._props + range.location;
  return std::any_of(first, first + range.length, [=](uint32_t props) { return props & prop; });
}

// Their characters are mapped to the space glyph, whose advance they must not get.
constexpr uint32_t kWithoutAdvance = kGlyphLineBreak | kGlyphDeleted;

}  // namespace

TStorageRange::TStorageRange(_QLGlyphStorage* storage, PLRange range)
    : fStart(range.location), fLength(range.length), fStorage(storage) {
  if (storage->isNative()) {
    const uint16_t* const first = storage->_glyphs + fStart;
    SetFlag(kNative);
    if (std::find(first, first + fLength, kNoGlyph) != first + fLength) SetFlag(kHasDeletedGlyphs);
  } else if (ClientStorage(storage).hasCustomAdvances()) {
    SetFlag(kCustomAdvances);
  }
}

bool TStorageRange::operator==(const TStorageRange& other) const {
  return fWidth == other.fWidth && fStart == other.fStart && fLength == other.fLength &&
         fLevel == other.fLevel && fStorage->equal(*other.fStorage);
}

// --- The window

double TStorageRange::GetWidth(PLRange range) const {
  const PLIndex first = fStart + range.location, end = first + range.length;
  double width = 0;
  if (const DRSize* advances = fStorage->_advances) {
    for (PLIndex i = first; i < end; ++i) width += advances[i].width;
  } else {
    const double* const widths = fStorage->_advanceWidths;
    for (PLIndex i = first; i < end; ++i) width += widths[i];
  }
  return width;
}

void TStorageRange::SyncWithStorage() {
  fStorage->sync();
  fWidth = GetWidth({0, fLength});
}

void TStorageRange::SetStorageSubRange(PLRange range) {
  // A long run may lose its first word a thousand times, so it is not added up again for that.
  const PLIndex removed = fLength - range.length;
  if (range.length > 256 && removed < range.length / 4) {
    fWidth -= GetWidth({0, range.location}) + GetWidth({range.end(), fLength - range.end()});
  } else {
    fWidth = GetWidth(range);
  }
  fStart += range.location;
  fLength = range.length;
  if (Has(kHasTabs) && !HasProp(*fStorage, {fStart, fLength}, kGlyphTab)) fFlags &= uint8_t(~kHasTabs);
}

void TStorageRange::DetachStorage() {
  TPLRef<_QLGlyphStorage> copy = fStorage->copyWithRange({fStart, fLength});
  if (!copy) return;  // a client that can't copy its glyphs has them changed in all lines
  if (fExtraSpace) {
    auto own = std::make_shared<ExtraSpace>();
    for (PLIndex i = 0; i < fLength; ++i) own->afterGlyphs.push_back(GetInterGlyphsExtraSpace(i));
    if (!fExtraSpace->forNeighbours.empty())
      for (PLIndex i = 0; i < fLength; ++i) own->forNeighbours.push_back(GetNeighbourSpace(i));
    own->originalLastAdvance = GetOriginalFinalAdvanceWidth();
    fExtraSpace = std::move(own);
    fExtraSpaceBase = 0;
  }
  fStorage = std::move(copy);
  fStart = 0;
}

void TStorageRange::DetachStorageIfShared() {
  const bool isWhole = fStart == 0 && fLength == fStorage->_count;
  if (!isWhole || (Has(kNative) && PLGetRetainCount(fStorage) > 1)) DetachStorage();
}

void TStorageRange::TrimStorage() {
  if (Has(kNative)) static_cast<_QLNativeGlyphStorage&>(*fStorage).trim();
}

// --- Glyphs

void TStorageRange::SetGlyphID(PLIndex index, uint16_t glyph) {
  fStorage->setGlyph(glyph, fStart + index);
  if (glyph == kNoGlyph && Has(kNative)) SetFlag(kHasDeletedGlyphs);
}

void TStorageRange::SetAdvance(PLIndex index, DRSize advance) {
  fWidth += advance.width - AdvanceWidthAt(index);
  fStorage->setAdvance(advance, fStart + index);
}

void TStorageRange::SetOrigin(PLIndex index, DRPoint origin) {
  fStorage->setOrigin(origin, fStart + index);
  if (origin != DRPoint()) SetFlag(kHasOrigins);
}

GlyphEntry TStorageRange::GetGlyphEntry(PLIndex index) const {
  return {GlyphAt(index),       AdvanceAt(index),         PropsAt(index),
          StringIndexAt(index), AttachmentCountAt(index), OriginAt(index)};
}

void TStorageRange::SetGlyphEntry(PLIndex index, const GlyphEntry& entry) {
  SetGlyphID(index, entry.glyph);
  SetAdvance(index, entry.advance);
  SetProps(index, entry.props);
  SetStringIndex(index, entry.stringIndex);
  SetAttachmentCount(index, entry.attachmentCount);
  SetOrigin(index, entry.origin);
}

void TStorageRange::MoveGlyphs(PLRange from, PLIndex to) {
  fStorage->moveGlyphs({fStart + from.location, from.length}, fStart + to);
}

void TStorageRange::SwapGlyphs(PLIndex a, PLIndex b) { fStorage->swapGlyphs(fStart + a, fStart + b); }

void TStorageRange::InsertGlyphs(PLRange range) {
  range.location += fStart;
  fStorage->insertGlyphs(range);
  fLength += range.length;
  for (PLIndex i = range.location; i < range.end(); ++i) fStorage->setAdvance({}, i);
  fStorage->sync();
}

void TStorageRange::ClearSlots(PLRange slots) {
  for (PLIndex i = slots.location; i < slots.end(); ++i) fStorage->setAdvance({}, fStart + i);
}

void TStorageRange::RemoveSlots(PLRange slots) {
  MoveGlyphs({slots.end(), fLength - slots.end()}, slots.location);
  fLength -= slots.length;
  fStorage->_count -= slots.length;
}

void TStorageRange::DeleteGlyphs(PLIndex count, const PLIndex* indices) {
  if (count < 1) return;
  for (PLIndex k = 0; k < count; ++k) fWidth -= AdvanceWidthAt(indices[k]);
  for (PLIndex k = 0; k < count; ++k) {
    const PLIndex first = indices[k] + 1, end = k + 1 < count ? indices[k + 1] : fLength;
    if (first < end) MoveGlyphs({first, end - first}, first - (k + 1));
  }
  fLength -= count;
}

bool TStorageRange::AbsorbFollowing(const TStorageRange& following) {
  if (following.fStorage != fStorage || following.fStart != fStart + fLength || following.fLength < 0 ||
      following.fLength > fStorage->_count - following.fStart) {
    return false;
  }
  fLength += following.fLength;
  fWidth += following.fWidth;
  fFlags |= following.fFlags & (kHasTabs | kHasDeletedGlyphs | kHasOrigins);
  return true;
}

PLIndex TStorageRange::FindTabGlyph(PLIndex from, int direction, double* width) const {
  const PLIndex end = direction > 0 ? fLength : -1;
  double passed = 0;
  PLIndex index = from;
  for (; index != end && !(PropsAt(index) & kGlyphTab); index += direction) passed += AdvanceWidthAt(index);
  if (width) *width += passed;
  return index;
}

PLRange TStorageRange::GetNextUnmappedGlyphRange(PLIndex from) const {
  if (from >= fLength) return {from, 0};
  if (!fStorage->_glyphs) return {fLength, 0};
  const uint16_t* const glyphs = fStorage->_glyphs + fStart;
  const uint16_t* const end = glyphs + fLength;
  const uint16_t* const first = std::find(glyphs + from, end, 0);
  const uint16_t* const last = std::find_if(first, end, [](uint16_t g) { return g != 0 && g != kNoGlyph; });
  return {first - glyphs, last - first};
}

// --- Advances from the font

void TStorageRange::ResetAdvance(PLIndex index, const TFont& font, std::optional<uint32_t> style) {
  double width = 0;
  if (Has(kCustomAdvances)) {
    width = ClientStorage(fStorage).customAdvanceForIndex(fStart + index).width;
  } else if (font.GetBaseFont()) {
    const uint16_t glyph = GlyphAt(index);
    const bool isHorizontal = PropsAt(index) & kGlyphHorizontalAdvance;
    font.GetUnsummedAdvancesForGlyphs(&glyph, &width, AdvanceStride::Widths, 1,
                                      isHorizontal ? kQLFontOrientationHorizontal : kQLFontOrientationDefault,
                                      style);
  }
  SetAdvance(index, {width, 0});
}

// Writes into the storage itself, all glyphs at once.
void TStorageRange::MeasureGlyphs(const TFont& font, std::optional<uint32_t> style) {
  if (fLength == 0 || !font.GetBaseFont()) return;
  const uint16_t* const glyphs = fStorage->_glyphs + fStart;
  const bool hasSizes = fStorage->_advances;
  double* const advances = hasSizes ? &fStorage->_advances[fStart].width : fStorage->_advanceWidths + fStart;
  const auto stride = hasSizes ? AdvanceStride::Sizes : AdvanceStride::Widths;
  fWidth = font.GetAdvancesForGlyphs(glyphs, advances, stride, fLength, kQLFontOrientationDefault, style);
  if (!HasProp(*fStorage, {fStart, fLength}, kWithoutAdvance | kGlyphHorizontalAdvance)) return;
  for (PLIndex i = 0; i < fLength; ++i) {
    double& advance = advances[i * long(stride)];
    if (PropsAt(i) & kWithoutAdvance) {
      advance = 0;
    } else if (PropsAt(i) & kGlyphHorizontalAdvance) {
      font.GetUnsummedAdvancesForGlyphs(glyphs + i, &advance, AdvanceStride::Widths, 1,
                                        kQLFontOrientationHorizontal, style);
    }
  }
  fWidth = GetWidth({0, fLength});
}

void TStorageRange::ResetAdvances(const TFont& font, std::optional<uint32_t> style) {
  if (Has(kCustomAdvances)) {
    for (PLIndex i = 0; i < fLength; ++i) ResetAdvance(i, font, style);
  } else {
    MeasureGlyphs(font, style);
  }
  if (Has(kHasOrigins))
    for (PLIndex i = 0; i < fLength; ++i) fStorage->setOrigin({}, fStart + i);
  fExtraSpace.reset();
}

void TStorageRange::UpdateAdvances(const TFont& font, std::optional<uint32_t> style) {
  if (Has(kNative)) {
    MeasureGlyphs(font, style);
    for (PLIndex i = 0; i < fLength; ++i) fStorage->_props[fStart + i] &= ~uint32_t(kGlyphRemeasure);
    return;
  }
  TInlineVector<PLIndex, 30> stale;  // storage indices
  for (PLIndex i = 0; i < fLength; ++i)
    if (PropsAt(i) & kGlyphRemeasure) stale.push_back(fStart + i);
  if (stale.empty()) return;

  TInlineVector<DRSize, 30> advances(stale.size());
  const _QLMutableGlyphStorage& client = ClientStorage(fStorage);
  if (!Has(kCustomAdvances)) {
    TInlineVector<uint16_t, 30> glyphs;
    for (const PLIndex index : stale) glyphs.push_back(fStorage->_glyphs[index]);
    if (font.GetBaseFont())
      font.GetUnsummedAdvancesForGlyphs(glyphs.data(), &advances[0].width, AdvanceStride::Sizes,
                                        long(glyphs.size()), kQLFontOrientationDefault, style);
  } else if (client.implementsCustomAdvancesForIndexes()) {
    client.getCustomAdvances(advances.data(), stale.data(), PLIndex(stale.size()));
  } else {
    std::transform(stale.begin(), stale.end(), advances.begin(),
                   [&](PLIndex index) { return client.customAdvanceForIndex(index); });
  }
  for (size_t i = 0; i < stale.size(); ++i) {
    const PLIndex index = stale[i] - fStart;
    SetAdvance(index, PropsAt(index) & kWithoutAdvance ? DRSize() : advances[i]);
    SetProps(index, PropsAt(index) & ~uint32_t(kGlyphRemeasure));
  }
}

// --- Space that was added between glyphs

TStorageRange::ExtraSpace& TStorageRange::EnsureExtraSpace() {
  if (!fExtraSpace) {
    fExtraSpace = std::make_shared<ExtraSpace>();
    fExtraSpace->afterGlyphs.resize(size_t(fLength));
    fExtraSpaceBase = fStart;
  }
  return *fExtraSpace;
}

void TStorageRange::SetInterGlyphsExtraSpace(PLIndex index, double space) {
  if (space == 0 && !fExtraSpace) return;
  std::vector<double>& spaces = EnsureExtraSpace().afterGlyphs;
  if (ExtraSpaceIndex(index) < spaces.size()) spaces[ExtraSpaceIndex(index)] = space;
}

double TStorageRange::GetInterGlyphsExtraSpace(PLIndex index) const {
  if (!fExtraSpace || ExtraSpaceIndex(index) >= fExtraSpace->afterGlyphs.size()) return 0;
  return fExtraSpace->afterGlyphs[ExtraSpaceIndex(index)];
}

void TStorageRange::AddNeighbourSpace(PLIndex index, const NeighbourSpace& space) {
  if (space.before == 0 && space.after == 0) return;
  const DRSize advance = AdvanceAt(index);
  SetAdvance(index, {advance.width + space.before + space.after, advance.height});
  if (space.before != 0) {
    const DRPoint origin = OriginAt(index);
    SetOrigin(index, {origin.x + space.before, origin.y});
  }
  ExtraSpace& all = EnsureExtraSpace();
  all.forNeighbours.resize(all.afterGlyphs.size());
  if (ExtraSpaceIndex(index) >= all.forNeighbours.size()) return;
  NeighbourSpace& sum = all.forNeighbours[ExtraSpaceIndex(index)];
  sum = {sum.before + space.before, sum.after + space.after};
  all.afterGlyphs[ExtraSpaceIndex(index)] += space.after;
}

TStorageRange::NeighbourSpace TStorageRange::GetNeighbourSpace(PLIndex index) const {
  if (!fExtraSpace || ExtraSpaceIndex(index) >= fExtraSpace->forNeighbours.size()) return {};
  return fExtraSpace->forNeighbours[ExtraSpaceIndex(index)];
}

PLIndex TStorageRange::FindAdvance(PLIndex from, int direction) const {
  while (from >= 0 && from < fLength && AdvanceWidthAt(from) == 0) from += direction;
  return from;
}

void TStorageRange::AddSpaceAtEnds(const NeighbourSpace& space, PLIndex blank) {
  const PLIndex first = FindAdvance(0, 1), last = FindAdvance(fLength - 1 - blank, -1);
  if (first > last) return;
  AddNeighbourSpace(first, {space.before, 0});
  AddNeighbourSpace(last, {0, space.after});
}

TStorageRange::NeighbourSpace TStorageRange::GetSpaceAtEnds(PLIndex blank) const {
  if (!fExtraSpace || fExtraSpace->forNeighbours.empty()) return {};
  const PLIndex first = FindAdvance(0, 1), last = FindAdvance(fLength - 1 - blank, -1);
  if (first > last) return {};
  return {GetNeighbourSpace(first).before, GetNeighbourSpace(last).after};
}

// Only for a window that still ends where it did when space was added.
void TStorageRange::SetOriginalFinalAdvanceWidth(double width) {
  ExtraSpace& space = EnsureExtraSpace();
  if (ExtraSpaceIndex(fLength) == space.afterGlyphs.size()) space.originalLastAdvance = width;
}

std::optional<double> TStorageRange::GetOriginalFinalAdvanceWidth() const {
  if (!fExtraSpace || ExtraSpaceIndex(fLength) != fExtraSpace->afterGlyphs.size()) return {};
  return fExtraSpace->originalLastAdvance;
}

// --- Ink bounds

DRRect TStorageRange::GetImageBounds(const TFont& font, DRContext* context, PLRange range,
                                     const DRPoint* positions, const DRSize* scales) const {
  if (!positions || !scales || range.length <= 0) return DRRectNull;
  if (GlyphAt(range.location) == kNoGlyph && StringIndexAt(range.location) == 0) {
    range = {range.location + 1, range.length - 1};
    ++positions;
    ++scales;
  }
  const uint16_t* const glyphs = fStorage->_glyphs + fStart + range.location;
  auto boxes = TInlineVector<DRRect, 30>(size_t(range.length));
  double pixels = 0;  // in a unit of the context, when glyphs are drawn as whole ones
  if (context && !DRContextGetShouldAntialias(context)) {
    const DRSize unit =
        DRSizeApplyAffineTransform({1, 1}, DRContextGetUserSpaceToDeviceSpaceTransform(context));
    pixels = std::hypot(unit.width, unit.height) * 0.7071067811865476;
  }
  if (!font.GetBaseFont()) return DRRectNull;
  if (pixels != 0) {
    const DRAffineTransform toPixels{pixels, 0, 0, pixels, 0, 0};
    const DRAffineTransform fromPixels{1 / pixels, 0, 0, 1 / pixels, 0, 0};
    font.GetBoundingBoxesForGlyphs(&toPixels, 0, glyphs, boxes.data(), range.length,
                                   kQLFontOrientationDefault);
    for (DRRect& box : boxes) box = DRRectApplyAffineTransform(box, fromPixels);
  } else {
    font.GetBoundingBoxesForGlyphs(glyphs, boxes.data(), range.length, kQLFontOrientationDefault);
  }

  DRRect bounds;
  for (size_t i = 0; i < boxes.size(); ++i) {
    const auto& [origin, size] = boxes[i];
    const DRSize& scale = scales[i];
    const DRRect box{{origin.x * scale.width + positions[i].x, origin.y * scale.height + positions[i].y},
                     {size.width * scale.width, size.height * scale.height}};
    if (DRRectIsEmpty(bounds)) {
      bounds = box;
    } else if (!DRRectIsEmpty(box)) {
      bounds = DRRectUnion(bounds, box);
    }
  }
  return bounds;
}

// --- Description

TPLRef<PLString> TStorageRange::DebugDescriptionWithInfoFromRun(const TFont* font, DRSize initialAdvance,
                                                                PLIndex keptGlyph) const {
  const auto text =
      PLMake<PLMutableString>(PLFormat("width = %g, glyphs = (\n", fWidth + initialAdvance.width)->view());
  int line = 0;
  for (PLIndex i = 0; i < fLength; ++i) {
    const uint16_t glyph = GlyphAt(i);
    if (glyph == kNoGlyph && Has(kNative) && i != keptGlyph) continue;
    const auto name = font && font->GetBaseFont() ? font->CopyNameForGlyph(glyph) : nullptr;
    const auto label = name ? PLFormat("%d [%@]", glyph, name.get()) : PLFormat("%d", glyph);
    const DRPoint origin = OriginAt(i);
    const DRSize advance = AdvanceAt(i);
    text->append(
        PLFormat(
            "\t{ %d: glyph = %@, string index = %ld, origin = { %g, %g }, base advance = { %g, %g } },\n",
            line++, label.get(), StringIndexAt(i), origin.x, origin.y, advance.width, advance.height)
            ->view());
  }
  text->appendASCII(")");
  return text;
}
