// The codes of one encoding and their glyphs: a subtable of the 'cmap' table.
#pragma once

#include <functional>
#include <memory>

#include "platform/facereader/TableView.h"

class CharacterCodes {
 public:
  virtual ~CharacterCodes() = default;

  virtual unsigned glyph(char32_t code) const = 0;  // 0 for a code that is not mapped

  // The stretches that hold all mapped codes, and others too. Damaged tables may repeat themselves.
  using VisitRange = std::function<void(char32_t first, char32_t last)>;
  virtual void forEachRange(const VisitRange& visit) const = 0;

  // The table from the subtable on. Null for a format that is unknown or cut short.
  static std::unique_ptr<const CharacterCodes> Read(TableView table);
};
