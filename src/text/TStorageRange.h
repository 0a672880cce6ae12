// A run's window onto a glyph storage. Glyph indices count from the window's start.
//
// Copies share the storage: whoever changes glyphs that another run may see detaches the range first.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "text/GlyphProps.h"
#include "text/GlyphStorage.h"

class TFont;
struct DRContext;

class TStorageRange {
 public:
  enum Flags : uint8_t {
    kHasTabs = 0x1,
    kNative = 0x2,
    kCustomAdvances = 0x4,
    kHasDeletedGlyphs = 0x8,  // native storages only
    kHasOrigins = 0x10,
  };

  TStorageRange(_QLGlyphStorage* storage, PLRange range);  // its width is the caller's to set
  TStorageRange(const TStorageRange&) = default;
  TStorageRange& operator=(const TStorageRange&) = default;
  bool operator==(const TStorageRange& other) const;

  PLIndex Start() const { return fStart; }
  PLIndex Length() const { return fLength; }
  _QLGlyphStorage* Storage() const { return fStorage; }
  uint8_t Level() const { return fLevel; }
  bool IsRightToLeft() const { return fLevel & 1; }
  void SetLevel(uint8_t level) { fLevel = level; }
  bool Has(Flags flag) const { return fFlags & flag; }
  void SetFlag(Flags flag) { fFlags = uint8_t(fFlags | flag); }
  void ClearFlag(Flags flag) { fFlags = uint8_t(fFlags & ~flag); }

  uint16_t GlyphAt(PLIndex index) const { return fStorage->_glyphs[fStart + index]; }
  uint32_t PropsAt(PLIndex index) const { return fStorage->_props[fStart + index]; }
  PLIndex StringIndexAt(PLIndex index) const { return fStorage->_stringIndices[fStart + index]; }
  PLIndex AttachmentCountAt(PLIndex index) const { return fStorage->attachmentCountAt(fStart + index); }
  double AdvanceWidthAt(PLIndex index) const { return fStorage->advanceWidthAt(fStart + index); }
  DRSize AdvanceAt(PLIndex index) const { return fStorage->advanceAt(fStart + index); }
  DRPoint OriginAt(PLIndex index) const {
    return Has(kHasOrigins) ? fStorage->originAt(fStart + index) : DRPoint();
  }
  bool IsDeleted(PLIndex index) const {
    return GlyphAt(index) == kNoGlyph || (PropsAt(index) & kGlyphDeleted);
  }

  double Width() const { return fWidth; }
  void SetWidth(double width) { fWidth = width; }
  double GetWidth(PLRange range) const;
  void SyncWithStorage();
  void SetStorageSubRange(PLRange range);
  void DetachStorage();
  void DetachStorageIfShared();  // unless the window is the whole of a storage that nobody else holds
  void TrimStorage();

  void SetGlyphID(PLIndex index, uint16_t glyph);
  void SetProps(PLIndex index, uint32_t props) { fStorage->setProps(props, fStart + index); }
  void SetStringIndex(PLIndex index, PLIndex stringIndex) {
    fStorage->setStringIndex(stringIndex, fStart + index);
  }
  void SetAttachmentCount(PLIndex index, PLIndex count) {
    fStorage->setAttachmentCount(count, fStart + index);
  }
  void SetAdvance(PLIndex index, DRSize advance);
  void SetOrigin(PLIndex index, DRPoint origin);
  GlyphEntry GetGlyphEntry(PLIndex index) const;
  void SetGlyphEntry(PLIndex index, const GlyphEntry& entry);
  void MoveGlyphs(PLRange from, PLIndex to);
  void SwapGlyphs(PLIndex a, PLIndex b);
  void InsertGlyphs(PLRange range);  // into a range that has its own storage
  // For slots of the range's own native storage that hold no glyphs, and so don't count to the width.
  void ClearSlots(PLRange slots);
  void RemoveSlots(PLRange slots);
  void DeleteGlyphs(PLIndex count, const PLIndex* indices);

  bool AbsorbFollowing(const TStorageRange& following);  // false when it begins elsewhere

  PLIndex FindTabGlyph(PLIndex from, int direction, double* width) const;
  PLRange GetNextUnmappedGlyphRange(PLIndex from) const;

  void ResetAdvance(PLIndex index, const TFont& font, std::optional<uint32_t> style);
  void ResetAdvances(const TFont& font, std::optional<uint32_t> style);
  void UpdateAdvances(const TFont& font, std::optional<uint32_t> style);

  void SetInterGlyphsExtraSpace(PLIndex index, double space);
  double GetInterGlyphsExtraSpace(PLIndex index) const;
  void SetOriginalFinalAdvanceWidth(double width);
  std::optional<double> GetOriginalFinalAdvanceWidth() const;

  // What a glyph is given to keep it apart from those beside it, and has no use for at the ends of a line.
  struct NeighbourSpace {
    double before = 0;
    double after = 0;
  };
  void AddNeighbourSpace(PLIndex index, const NeighbourSpace& space);
  // Before the first glyph that has an advance, and after the last one, but for some glyphs of white space.
  void AddSpaceAtEnds(const NeighbourSpace& space, PLIndex blank = 0);
  NeighbourSpace GetSpaceAtEnds(PLIndex blank = 0) const;

  DRRect GetImageBounds(const TFont& font, DRContext* context, PLRange range, const DRPoint* positions,
                        const DRSize* scales) const;
  TPLRef<PLString> DebugDescriptionWithInfoFromRun(const TFont* font, DRSize initialAdvance,
                                                   PLIndex keptGlyph) const;

 private:
  void MeasureGlyphs(const TFont& font, std::optional<uint32_t> style);
  NeighbourSpace GetNeighbourSpace(PLIndex index) const;
  PLIndex FindAdvance(PLIndex from, int direction) const;

  double fWidth = 0;  // the sum of the advance widths
  PLIndex fStart;
  PLIndex fLength;
  TPLRef<_QLGlyphStorage> fStorage;
  uint8_t fLevel = 0;
  uint8_t fFlags = 0;
  struct ExtraSpace {
    std::vector<double> afterGlyphs;
    std::vector<NeighbourSpace> forNeighbours;  // as long, or empty
    std::optional<double> originalLastAdvance;
  };
  // Its entry for a glyph of the window, which lies outside when the glyph came to the range later.
  size_t ExtraSpaceIndex(PLIndex index) const { return size_t(fStart + index - fExtraSpaceBase); }
  ExtraSpace& EnsureExtraSpace();

  std::shared_ptr<ExtraSpace> fExtraSpace;  // copies share it
  PLIndex fExtraSpaceBase = 0;              // the storage index of its first entry
};
