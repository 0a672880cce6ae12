// Postcompensation: once glyphs have their new widths, the font may change them to fill these. Ligatures come
// apart, glyphs are substituted or stretched, and kashidas are inserted.
//
// The runs must have glyph storages of their own.
#pragma once

#include "faces/tables/TVXTJustTable.h"
#include "positioning/justification/TJustEngineImplementation.h"

struct PostcompRun {
  PLIndex runIndex;
  PLIndex glyphOffset;  // of the run in the line
  PLRange glyphs;       // of the run: those that were given space
  std::vector<uint16_t> categories;
  TPLRef<PLData> subtable;  // may be null
};
using PostcompList = TInlineVector<PostcompRun, 30>;

// Glyphs to insert on the right of a glyph.
struct KashidaEntry {
  PLIndex glyphIndex;  // in the run
  uint16_t glyph;
  bool isSingle;  // else as many as fill the space
};
using KashidaEntries = TInlineVector<KashidaEntry, 30>;

struct TPostcompEngine {
  // True when a glyph was decomposed or substituted: then the line has to be measured and given its space
  // again. Otherwise the kashidas are in place. The glyph count of the line is kept right, its width is not.
  static bool DoActions(TLine& line, const PostcompList& list, const JustDeltas& deltas);
};

// The actions of one run. Deltas are those from its first glyph on.
class TVXTPostcompEngine {
 public:
  TVXTPostcompEngine(TRun& run, const double* deltas) : fRun(run), fDeltas(deltas) {}

  bool DoActions(const PostcompRun& actions, KashidaEntries& kashidas);
  // Moves the space that glyphs were given to new ones beside them. The entries ascend. Answers how many
  // glyphs were inserted (KashidaInsertion.cpp).
  PLIndex ApplyKashidas(const KashidaEntries& entries);

 private:
  struct Candidate {
    PLIndex glyph;
    Array<BE16> components;
  };

  void Act(const PostcompAction& action, PLIndex glyph, KashidaEntries& kashidas);
  void NoteDecomposition(TableView data, PLIndex glyph);
  void Stretch(PLIndex glyph);
  bool Decompose(const Candidate& candidate);
  double NominalAdvanceOf(uint16_t glyph) const;

  TRun& fRun;
  const double* const fDeltas;
  TInlineVector<Candidate, 30> fCandidates;  // ligatures that may come apart
  uint16_t fLowestOrder = 0xFFFF;
  bool fHasSubstituted = false;
};

// Lets Arabic fonts take the forms that join a kashida low, by their feature 'LOWC' (KashidaInsertion.cpp).
void ApplyArabicLowConnections(TLine& line);
