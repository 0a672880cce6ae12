// Shapes glyphs with a font's 'morx' table: chain by chain, each subtable that the features switch on.
#pragma once

#include <functional>

#include "faces/tables/MorxTable.h"
#include "text/glue/SyncState.h"
#include "text/glue/TRunGlue.h"
#include "vxt/TVXTMorphSubtable.h"

class TVXTMorphTable {
 public:
  // Narrows a view of a line to its first runs that have one bidi level and like fonts.
  explicit TVXTMorphTable(TRunGlue& glyphs);
  explicit operator bool() const { return fTable; }  // whether the font has a table

  // The language may be null, and yields to that of a run. False when the pass had to be given up; what it
  // changed until then stays. A damaged table is reported, and the face does without it from then on.
  bool ShapeGlyphs(SyncState& sync, const PLString* language);

  // --- What the table can change, generously and without a text (MorphGlyphEnumeration.cpp).
  // False when there is no table or it can't tell. Ranges may overlap.
  using VisitGlyphs = std::function<void(uint16_t first, uint16_t last)>;
  static bool AddShapingGlyphs(const TFont& font, const VisitGlyphs& visit);  // in any language
  static bool AddCoveredGlyphs(const TFont& font, const PLDictionary* setting, const VisitGlyphs& visit);

 private:
  void FormGroupOfRuns();
  void ViewRuns(PLRange runs);
  uint32_t ResolveFlags(const MorxChain& chain, const PLString* language) const;
  MorphActionResultCode RunChain(const MorxChain& chain, const PLString* language, SyncState& sync);
  MorphActionResultCode RunChainWithMultipleFeatureSettings(const MorxChain& chain, SyncState& sync);
  MorphActionResultCode RunSubtable(const MorxSubtable& subtable, PLRange runs, SyncState& sync);
  void Invalidate(const char* part);

  TRunGlue& fGlyphs;
  const TFont& fFont;  // of the first run
  TPLRef<const MorxTable> fTable;
  PLRange fRuns;  // of the line
  bool fIsVertical = false;
  bool fHasCombiningMarks = false;
  MorphBudget fBudget;
};
