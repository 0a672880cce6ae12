// The script runs of a line (UAX #24), for what differs between scripts after shaping.
#pragma once

#include <optional>

#include "core/TCharStreamIterator.h"
#include "text/TLine.h"

struct TScriptRunInfo {
  PLRange characters;
  uint32_t scriptTag;  // of OpenType; 'DFLT' for a script without one
};
using TScriptRunInfos = TInlineVector<TScriptRunInfo, 30>;

// Which runs go together.
struct TRunComparator {
  virtual ~TRunComparator() = default;
  virtual bool RunsSimilar(const TRun& a, const TRun& b) const;
};

class TScriptRun {
 public:
  TScriptRun(const TLine& line, const TCharStream& text, PLRange characters)
      : fLine(line), fText(text), fEnd(characters.end()), fCurrent{characters.location, 0} {}

  // Goes on to the next script run; false behind the last one. Common and Inherited characters take the
  // script of the text before them, or else the fallback.
  bool NextRun(std::optional<int32_t> fallback);
  // The script that a run begins in. Its first letter tells, so the rest need not be looked at.
  static std::optional<int32_t> FirstScriptOf(const TLine& line, const TCharStream& text, const TRun& run);
  TScriptRunInfo Current() const { return {fCurrent, fScriptTag}; }
  std::optional<int32_t> LastScript() const { return fLastScript; }

  // In the order of the text, and divided where the font changes too.
  static TScriptRunInfos GetScriptRunsForLine(const TLine& line, const TCharStream& text,
                                              const TRunComparator& comparator);

 private:
  struct Bracket {
    char32_t character;
    int32_t script;
  };

  bool TakeKnownRuns(PLIndex start);
  void Finish(PLIndex start, PLIndex end, int32_t script);
  int32_t ScriptOf(char32_t character, std::optional<int32_t> fallback);
  void PassBracket(char32_t character, int32_t script);
  void CloseBracket();

  const TLine& fLine;
  TCharStreamIterator fText;
  PLIndex fEnd;
  PLRange fCurrent;
  uint32_t fScriptTag = 0;
  std::optional<int32_t> fLastScript;
  TInlineVector<Bracket, 30> fBrackets;  // that are open
  size_t fPendingBrackets = 0;           // the last ones, whose script is not known yet
};
