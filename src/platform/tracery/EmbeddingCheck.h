// Cairo's font subsetters trust the bytes that they are given, and run only when a document is finished.
// These checks cover what they read, more strictly than the formats demand.
#pragma once

#include <vector>

#include "platform/facereader/FRFont.h"

// A 'CFF ' table: its INDEXes, DICTs, charset and FDSelect, and the Type 2 charstrings of single glyphs.
class CFFCheck {
 public:
  CFFCheck(TableView table, unsigned glyphCount);

  explicit operator bool() const { return fIsSound; }
  bool isSound(unsigned glyph) const;

 private:
  struct Index {
    TableView offsets, data;
    size_t count = 0, offsetSize = 1;
    size_t end = 0;  // in the table; 0 when the INDEX is damaged

    size_t offset(size_t item) const;
    TableView operator[](size_t item) const {
      return data.part(offset(item), offset(item + 1) - offset(item));
    }
  };
  class Dict;
  struct Walk;

  Index readIndex(size_t offset) const;
  bool read(unsigned glyphCount);
  bool readPrivate(const Dict& owner);
  bool readFontDicts(const Dict& top);
  bool readFDSelect(size_t offset);
  bool hasCharset(size_t offset) const;
  bool walk(TableView charstring, int depth, Walk& state) const;

  const TableView fTable;
  size_t fStringCount = 0;
  Index fGlobalSubrs, fCharstrings;
  std::vector<Index> fLocalSubrs;  // for each font DICT
  std::vector<uint8_t> fFDSelect;  // empty in name-keyed fonts
  bool fIsSound;
};

// A TrueType or OpenType font. Fonts without tables never pass.
class EmbeddingCheck {
 public:
  explicit EmbeddingCheck(const FRFont& font);

  // Whether the font can be subsetted with this glyph in it.
  bool isSound(unsigned glyph) const;

 private:
  bool isSoundGlyf(unsigned glyph, int& componentsLeft) const;

  const unsigned fGlyphCount;
  TableView fLoca, fGlyf;
  bool fHasLongOffsets = false;
  std::optional<CFFCheck> fCFF;
  bool fIsSound = false;
};
