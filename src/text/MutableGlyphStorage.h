// A glyph storage over a client's arrays.
#pragma once

#include <quillet/QLGlyphStorage.h>

#include <vector>

#include "text/GlyphStorage.h"

// The client makes every change itself. Only the origins stay here when it does not take them.
struct _QLMutableGlyphStorage final : _QLGlyphStorage {
  // Of the options only the custom advances bit is read. What the client implements is asked once,
  // here, so its answers must not change later.
  _QLMutableGlyphStorage(QLGlyphStorageInterface& client, uint32_t options);

  bool hasCustomAdvances() const { return fHasCustomAdvances; }
  bool implementsCustomAdvancesForIndexes() const { return fImplementsCustomAdvancesForIndexes; }
  DRSize customAdvanceForIndex(PLIndex index) const;
  void getCustomAdvances(DRSize* advances, const PLIndex* indices, PLIndex count) const;

  bool isNative() const override { return false; }
  TPLRef<_QLGlyphStorage> copyWithRange(PLRange range) const override;
  QLGlyphStorageInterface* refCon() const override { return &fClient; }
  DRSize* allocatedAdvances() override;
  // The client's array is optional, and without it every count is 0. It is looked up at each call,
  // so it cannot go stale as the copied pointers can.
  PLIndex attachmentCountAt(PLIndex index) const override {
    return fClient._absorbedCounts ? fClient._absorbedCounts[index] : 0;
  }
  DRPoint originAt(PLIndex index) const override;
  bool implementsOrigins() const override { return fImplementsOrigins; }
  void resetOrigins(PLRange range) override;
  // The setters leave the copied pointers alone. If a client moves its arrays in answer to one,
  // sync() must follow before the next read.
  void setGlyph(uint16_t glyph, PLIndex index) override { fClient.setGlyphID(glyph, index); }
  void setAdvance(DRSize advance, PLIndex index) override { fClient.setAdvance(advance, index); }
  void setProps(uint32_t props, PLIndex index) override { fClient.setProps(props, index); }
  void setStringIndex(PLIndex stringIndex, PLIndex index) override {
    fClient.setStringIndex(stringIndex, index);
  }
  void setAttachmentCount(PLIndex count, PLIndex index) override { fClient.setAbsorbedCount(count, index); }
  void setOrigin(DRPoint origin, PLIndex index) override;
  void puntStringIndices(PLRange range, PLIndex delta) override;
  void insertGlyphs(PLRange range) override;
  void swapGlyphs(PLIndex a, PLIndex b) override;
  void moveGlyphs(PLRange from, PLIndex to) override;
  void sync() override;
  void initGlyphStack(PLIndex capacity) override { fClient.initGlyphStack(capacity); }
  void pushGlyph(PLIndex index) override { fClient.pushGlyph(index); }
  void popGlyph(PLIndex index) override { fClient.popGlyph(index); }
  void disposeGlyphStack() override { fClient.disposeGlyphStack(); }
  // Frees this object and its side origins, but not the client.
  void destroy() const override { delete this; }

 private:
  // Grows the vector when the index lies beyond it, so a reference from an earlier call may no
  // longer be valid.
  DRPoint& sideOrigin(PLIndex index);

  // Not owned: the client must outlive this storage.
  QLGlyphStorageInterface& fClient;
  // Decides where origins live. When it is true, fSideOrigins stays empty.
  const bool fImplementsOrigins;
  const bool fHasCustomAdvances;
  const bool fImplementsCustomAdvancesForIndexes;
  // Stays empty until an origin other than zero is set, which lets the other methods skip it.
  std::vector<DRPoint> fSideOrigins;  // of a client without origins; glyphs beyond its end have none
};
