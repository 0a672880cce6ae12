// Rules that apply lookups to some glyphs of a sequence, as contextual and chained lookups have them. They
// are the same in GSUB and GPOS.
#pragma once

#include <array>

#include "shaping/otl/TGlyphIterator.h"

namespace OTL {

struct SequenceLookupRecord {
  BE16 sequenceIndex;
  BE16 lookupListIndex;
};
static_assert(sizeof(SequenceLookupRecord) == 4);

constexpr size_t kMaxContextLength = 64;
constexpr unsigned kMaxNestedLookups = 62;  // each inside the one before

struct MatchedContext {
  std::array<PLIndex, kMaxContextLength> positions;  // of the glyphs that the rule may change
  size_t count = 0;
  Array<SequenceLookupRecord> records;
  // The first and the last glyph that had to be there, in the direction of the iterator.
  PLIndex first = 0, last = 0;

  // Where a rule did something, the line must not be broken without doing it again.
  void ClearSafeToBreakAfter(TRunGlue& glyphs) const;
};

// Finds the first rule of a subtable that fits the glyphs from the current one on, where the iterator stays.
bool MatchContext(TableView subtable, uint32_t coverageIndex, TGlyphIterator& glyphs, MatchedContext& match);
bool MatchChainedContext(TableView subtable, uint32_t coverageIndex, TGlyphIterator& glyphs,
                         MatchedContext& match);

}  // namespace OTL
