// A client of the library with glyphs of its own.
#pragma once

#include <quillet/QLGlyphStorage.h>

#include <algorithm>
#include <memory>
#include <tuple>
#include <vector>

#include "text/GlyphStorage.h"

// Keeps everything that layout asks it to keep.
class ClientGlyphs : public QLGlyphStorageInterface {
 public:
  explicit ClientGlyphs(const std::vector<GlyphEntry>& entries) {
    for (const GlyphEntry& e : entries) {
      fGlyphs.push_back(e.glyph);
      fAdvances.push_back(e.advance);
      fProps.push_back(e.props);
      fStringIndexes.push_back(e.stringIndex);
      fAbsorbedCounts.push_back(e.attachmentCount);
    }
    publish();
  }

  TPLRef<_QLGlyphStorage> storage(uint32_t options = 0) {
    return PLAdopt(QLGlyphStorageCreateMutableWithInterface(options, this));
  }

  QLGlyphStorageRef createCopy(PLRange range) override {
    std::vector<GlyphEntry> entries;
    for (PLIndex i = range.location; i < range.end(); ++i) entries.push_back(entry(i));
    return fCopies.emplace_back(std::make_unique<ClientGlyphs>(entries))->storage().detach();
  }
  void setGlyphID(uint16_t glyph, PLIndex index) override { _glyphs[index] = glyph; }
  void setAdvance(DRSize advance, PLIndex index) override { _advances[index] = advance; }
  void setProps(uint32_t props, PLIndex index) override { _props[index] = props; }
  void setAbsorbedCount(PLIndex count, PLIndex index) override { _absorbedCounts[index] = count; }
  void setStringIndex(PLIndex stringIndex, PLIndex index) override { _stringIndexes[index] = stringIndex; }
  void swapGlyph(PLIndex index, PLIndex other) override {
    forEachArray([&](auto& array) { std::swap(array[size_t(index)], array[size_t(other)]); });
  }
  void moveGlyphsTo(PLIndex index, PLRange from) override {
    forEachArray([&](auto& array) {
      const auto moved = std::vector(array.begin() + from.location, array.begin() + from.end());
      std::copy(moved.begin(), moved.end(), array.begin() + index);
    });
  }
  void insertGlyphs(PLRange range) override {
    forEachArray(
        [&](auto& array) { array.insert(array.begin() + range.location + 1, size_t(range.length), {}); });
    publish();
  }
  void pushGlyph(PLIndex index) override { fStack.push_back(entry(index)); }
  void popGlyph(PLIndex index) override {
    const GlyphEntry e = fStack.back();
    fStack.pop_back();
    std::tie(_glyphs[index], _advances[index], _props[index], _stringIndexes[index], _absorbedCounts[index]) =
        std::tie(e.glyph, e.advance, e.props, e.stringIndex, e.attachmentCount);
  }

 private:
  template <class Visit>
  void forEachArray(const Visit& visit) {
    visit(fGlyphs);
    visit(fAdvances);
    visit(fProps);
    visit(fStringIndexes);
    visit(fAbsorbedCounts);
  }
  void publish() {
    _glyphCount = PLIndex(fGlyphs.size());
    _glyphs = fGlyphs.data();
    _advances = fAdvances.data();
    _props = fProps.data();
    _stringIndexes = fStringIndexes.data();
    _absorbedCounts = fAbsorbedCounts.data();
  }
  GlyphEntry entry(PLIndex i) const {
    return {_glyphs[i], _advances[i], _props[i], _stringIndexes[i], _absorbedCounts[i], {}};
  }

  std::vector<uint16_t> fGlyphs;
  std::vector<DRSize> fAdvances;
  std::vector<uint32_t> fProps;
  std::vector<PLIndex> fStringIndexes, fAbsorbedCounts;
  std::vector<GlyphEntry> fStack;
  std::vector<std::unique_ptr<ClientGlyphs>> fCopies;
};
