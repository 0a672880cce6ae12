// Chooses among the engines for a run: the font's 'just' table, or else the generic and the Arabic one.
#pragma once

#include "positioning/justification/TArabicJustEngine.h"
#include "positioning/justification/TGenericJustEngine.h"
#include "positioning/justification/TPostcompEngine.h"
#include "positioning/justification/TVXTJustEngine.h"

class TRunJustifier {
 public:
  enum class Served { ByTable, Generically, WithKashidas };

  explicit TRunJustifier(const RunOfLine& place)
      : fPlace(place), fTable(place), fGeneric(place), fArabic(place) {}

  // May be asked for one part of the run after the other.
  Served GenerateMaximas(const TJustEngineImplementation::Request& request, JustMaximaList& maxima,
                         bool& pendingBoundary);
  // For all parts at once, when an engine that served any has actions.
  void AddPostcompensation(PostcompList& list);

  // Beside joined letters no others are moved apart: where nothing would take the rest of the gap, that which
  // grows first does, be it the preferred kashida points or the spaces. The other letters never do.
  static void LetFirstTakeTheRest(JustMaximaList& maxima, PLRange glyphs,
                                  JustPriority ofLetters = kNullPriority);

 private:
  void NoteActions(TJustEngineImplementation& engine, PLRange glyphs);

  const RunOfLine fPlace;
  TVXTJustEngine fTable;
  TGenericJustEngine fGeneric;
  TArabicJustEngine fArabic;
  TJustEngineImplementation* fWithActions = nullptr;
  PLRange fGlyphsWithActions;
};
