// The glyphs of laid-out text, as arrays with one entry a glyph.
//
// The typesetter makes one storage for a whole string; each run of each line looks at a window of it
// (TStorageRange). A storage is only written while one line is being built, or by a run that has its own.
#pragma once

#include <tracery/DRGeometry.h>

#include <cstdlib>
#include <memory>
#include <new>
#include <vector>

#include "platform/plinth/PLObject.h"

class QLGlyphStorageInterface;

// What is kept of a glyph, for moving it as a whole.
struct GlyphEntry {
  uint16_t glyph = 0;
  DRSize advance;
  uint32_t props = 0;
  PLIndex stringIndex = 0;
  PLIndex attachmentCount = 0;  // further characters that it stands for, as a ligature does
  DRPoint origin;               // offset from the pen
  friend bool operator==(const GlyphEntry&, const GlyphEntry&) = default;
};

// Reading is direct: when _advances is there it holds the advances, otherwise _advanceWidths does and
// all heights are 0. Changes go through the functions.
struct _QLGlyphStorage : PLObject {
  static constexpr PLType kType{"QLGlyphStorage"};

  PLIndex _count = 0;
  uint16_t* _glyphs = nullptr;
  double* _advanceWidths = nullptr;
  DRSize* _advances = nullptr;
  uint32_t* _props = nullptr;
  PLIndex* _stringIndices = nullptr;

  double advanceWidthAt(PLIndex index) const {
    return _advances ? _advances[index].width : _advanceWidths[index];
  }
  DRSize advanceAt(PLIndex index) const {
    return _advances ? _advances[index] : DRSize{_advanceWidths[index], 0};
  }

  virtual bool isNative() const = 0;
  virtual TPLRef<_QLGlyphStorage> copyWithRange(PLRange range) const = 0;  // null: it can't be copied
  virtual QLGlyphStorageInterface* refCon() const { return nullptr; }
  virtual DRSize* allocatedAdvances() = 0;  // full advances, made when there are only widths

  virtual PLIndex attachmentCountAt(PLIndex index) const = 0;
  virtual DRPoint originAt(PLIndex index) const = 0;
  virtual bool implementsOrigins() const = 0;
  virtual void resetOrigins(PLRange range) = 0;

  virtual void setGlyph(uint16_t glyph, PLIndex index) = 0;
  virtual void setAdvance(DRSize advance, PLIndex index) = 0;
  virtual void setProps(uint32_t props, PLIndex index) = 0;
  virtual void setStringIndex(PLIndex stringIndex, PLIndex index) = 0;
  virtual void setAttachmentCount(PLIndex count, PLIndex index) = 0;
  virtual void setOrigin(DRPoint origin, PLIndex index) = 0;
  virtual void puntStringIndices(PLRange range, PLIndex delta) = 0;

  virtual void insertGlyphs(PLRange range) = 0;
  virtual void swapGlyphs(PLIndex a, PLIndex b) = 0;
  virtual void moveGlyphs(PLRange from, PLIndex to) = 0;  // the ranges may overlap
  virtual void sync() {}

  // A stack beside the glyphs, for reordering them.
  virtual void initGlyphStack(PLIndex capacity) = 0;
  virtual void pushGlyph(PLIndex index) = 0;
  virtual void popGlyph(PLIndex index) = 0;
  virtual void disposeGlyphStack() {}

  const PLType& type() const final { return kType; }
  // Equal glyphs with equal advances; nothing else counts.
  bool equal(const PLObject& other) const final;

 protected:
  ~_QLGlyphStorage() = default;
};

// The storage that the library makes for itself. Up to 16 glyphs live inside the object. What few glyphs have
// (heights, attachments, origins) gets its array with the first one.
struct _QLNativeGlyphStorage final : _QLGlyphStorage {
  // Glyphs, advances and all else are 0. Null when memory is short.
  static TPLRef<_QLNativeGlyphStorage> newWithCount(PLIndex count, PLIndex capacity);

  bool isNative() const override { return true; }
  TPLRef<_QLGlyphStorage> copyWithRange(PLRange range) const override;
  DRSize* allocatedAdvances() override;
  PLIndex attachmentCountAt(PLIndex index) const override { return fAttachCounts ? fAttachCounts[index] : 0; }
  DRPoint originAt(PLIndex index) const override { return fOrigins ? fOrigins[index] : DRPoint(); }
  const PLIndex* attachmentCounts() const { return fAttachCounts.get(); }  // null: all are 0
  bool implementsOrigins() const override { return true; }
  void resetOrigins(PLRange) override {}
  void setGlyph(uint16_t glyph, PLIndex index) override { _glyphs[index] = glyph; }
  void setAdvance(DRSize advance, PLIndex index) override {
    if (!_advances && advance.height == 0) {
      _advanceWidths[index] = advance.width;
    } else {
      allocatedAdvances()[index] = advance;
    }
  }
  void setProps(uint32_t props, PLIndex index) override { _props[index] = props; }
  void setStringIndex(PLIndex stringIndex, PLIndex index) override { _stringIndices[index] = stringIndex; }
  void setAttachmentCount(PLIndex count, PLIndex index) override;
  void setOrigin(DRPoint origin, PLIndex index) override;
  void puntStringIndices(PLRange range, PLIndex delta) override;
  void insertGlyphs(PLRange range) override;  // the new glyphs are deleted ones with nothing else set
  void swapGlyphs(PLIndex a, PLIndex b) override;
  void moveGlyphs(PLRange from, PLIndex to) override;
  void initGlyphStack(PLIndex capacity) override;
  void pushGlyph(PLIndex index) override;
  void popGlyph(PLIndex index) override;
  void destroy() const override { delete this; }
  void trim();  // gives back most of the room that insertions have left

  // The memory of the last storage to go serves the next one: most are short-lived.
  static void* operator new(size_t size, const std::nothrow_t&) noexcept;
  static void operator delete(void* memory);

 private:
  static constexpr PLIndex kInline = 16;
  static constexpr size_t kSlotSize = 22;  // a width, a string index, properties and a glyph, in this order

  struct Free {
    void operator()(std::byte* block) const { std::free(block); }
  };
  using Block = std::unique_ptr<std::byte, Free>;

  _QLNativeGlyphStorage(PLIndex count, PLIndex capacity, Block block);
  void pointInto(std::byte* block);
  void reserve(PLIndex capacity);
  template <class Visit>
  void forEachArray(const Visit& visit);

  std::unique_ptr<DRSize[]> fFullAdvances;
  std::unique_ptr<PLIndex[]> fAttachCounts;
  std::unique_ptr<DRPoint[]> fOrigins;
  std::vector<GlyphEntry> fStack;
  size_t fStackCapacity = 0;
  PLIndex fCapacity;
  Block fHeapBlock;
  alignas(8) std::byte fInlineBlock[kInline * kSlotSize];
};
