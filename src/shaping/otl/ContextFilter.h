// Bloom filters for the nearest glyphs of a format 3 contextual rule. Such a subtable has one rule, so a
// lookup may have dozens that begin with the same glyph; most of them are refused here without being read.
#pragma once

#include <plinth/PLBase.h>

#include "faces/tables/ContextRules.h"

class TGlyphIterator;

namespace OTL {

class ContextFilter {
  static constexpr size_t kReach = 2;  // glyphs on each side of the first input glyph
  enum Side { kBefore, kBehind };

 public:
  // The glyphs around the current one, for all subtables of a lookup. Each is looked for when first needed.
  class Neighbours {
   public:
    Neighbours() {}  // leaves the arrays as they are
    // From the nearest one on. 0xFFFF where the context has ended.
    uint16_t Nth(Side side, size_t index, TGlyphIterator& glyphs);

   private:
    uint8_t fKnown[2] = {};
    uint16_t fGlyphs[2][kReach];
    PLIndex fOutermost[2];
  };

  ContextFilter() = default;  // refuses nothing
  ContextFilter(TableView subtable, ContextRules::Kind kind);

  // False when the rule cannot match at the current glyph. The iterator stays.
  bool MayMatch(TGlyphIterator& glyphs, Neighbours& neighbours) const {
    return !(fCounts[kBefore] | fCounts[kBehind]) || AdmitsNeighbours(glyphs, neighbours);
  }

 private:
  void Append(Side side, const GlyphPattern& pattern);
  bool AdmitsNeighbours(TGlyphIterator& glyphs, Neighbours& neighbours) const;

  uint8_t fCounts[2] = {};
  GlyphFilters fFilters[2][kReach];
};

}  // namespace OTL
