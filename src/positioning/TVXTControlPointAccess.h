// Control points of glyph outlines, by which 'kerx', 'bsln' and 'opbd' can give positions.
#pragma once

#include <tracery/DRGeometry.h>

#include <optional>

#include "core/TInlineVector.h"

struct FRFont;
class TBaseFont;

// Keeps the outline that was last asked for, so it serves one thread.
class TVXTControlPointAccess {
 public:
  explicit TVXTControlPointAccess(const TBaseFont& face);

  // In font units; (0, 0) for a point that the glyph does not have.
  DRPoint GetControlPointCoordinates(uint16_t glyph, uint16_t point) const;

 private:
  static constexpr size_t kUsualPointCount = 64;

  const FRFont* fParserFont;
  mutable std::optional<uint16_t> fGlyph;
  mutable TInlineVector<DRPoint, kUsualPointCount> fPoints;
};
