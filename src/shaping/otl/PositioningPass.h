// Applies 'GPOS' lookups of all types, glyph by glyph.
#pragma once

#include "faces/tables/PairPositioning.h"
#include "fonts/TFont.h"
#include "shaping/otl/GPOS.h"
#include "shaping/otl/MatchedContext.h"

namespace OTL {

class PositioningPass {
 public:
  PositioningPass(const GPOS& gpos, TRunGlue& glyphs);

  // Applies the first subtable that fits at the current glyph. Afterwards the iterator stands on the last
  // glyph that was dealt with.
  bool ApplyLookup(const Lookup& lookup, TGlyphIterator& glyphs, unsigned nesting = 1);
  // Kerns a whole range at once. The font caches the adjustment of each pair, by the lookup's index.
  bool ApplyPairPosFast(const Lookup& lookup, uint16_t index, TGlyphIterator& glyphs);

 private:
  struct Place {
    TGlyphIterator& glyphs;
    uint32_t coverageIndex;  // from 1 on
    unsigned nesting;
  };

  // PositioningPass.cpp
  bool ApplyLookupSubtable(const Lookup& lookup, TableView subtable, const Place& place);
  bool ApplyContextPos(TableView subtable, ContextRules::Kind kind, const Place& place);
  bool ApplyPosLookupRecords(const MatchedContext& match, const Place& place);
  bool ApplySinglePos(TableView subtable, const Place& place);
  bool ApplyPairPos(TableView subtable, const Place& place);
  bool ApplyNewPair(const Lookup& lookup, uint16_t index, PLIndex first, PLIndex second, bool& isSecondFree);
  double ApplyValue(const ValueRecord& value, PLIndex glyph);  // the change of the advance, in font units
  void Widen(PLIndex glyph, double change);

  // GlyphAttachment.cpp
  bool ApplyCursivePos(TableView subtable, bool rightToLeft, const Place& place);
  bool ApplyMarkBasePos(TableView subtable, const Place& place);
  bool ApplyMarkLigPos(TableView subtable, const Place& place);
  bool ApplyMarkMarkPos(const Lookup& lookup, TableView subtable, const Place& place);
  PLIndex FindBeforeMarks(TGlyphIterator& glyphs);
  PLIndex FindLetter(TGlyphIterator& glyphs, const Coverage& partsWithPlaces);
  PLIndex FindMarkBefore(const Lookup& lookup, TGlyphIterator& glyphs);
  bool IsMark(uint16_t glyph) const;
  bool StandsOnMark(const Place& place) const;
  DRPoint PointOf(TableView anchor) const;
  bool AlignMarkAnchor(PLIndex attachment, PLIndex mark, TableView attachmentAnchor, TableView markAnchor);

  const GPOS& fGPOS;
  TRunGlue& fGlyphs;
  const TFont& fFont;
  ItemVariationStore::Coordinates fCoordinates;
  RuleBudget fBudget;
  std::vector<bool> fAreJoined;  // by cursive attachment: each glyph and the next one in the text
};

}  // namespace OTL
