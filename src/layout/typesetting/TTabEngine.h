// Sets the advances of tabs, so that the text behind them aligns at the tab stops.
#pragma once

#include <limits>

#include "platform/plinth/PLCharacterSet.h"
#include "text/TLine.h"
#include "text/TTextTab.h"

class TTabEngine {
 public:
  struct Result {
    PLIndex stringIndex = -1;  // of the last tab
    double position = 0;
    bool overflowed = false;  // there was no stop left for it
  };

  TTabEngine(TLine& line, const TCharStream& text)
      : fLine(line), fText(text), fDirection(line.Has(TLine::kLineRightToLeftParagraph) ? -1 : 1) {}

  // Of a line that begins at the offset and has room for the width.
  Result ApplyTabs(double offset, double width);
  void FinishTabs(double offset, double width);  // when it is known that the line ends here

 private:
  bool PlaceTabs(PLIndex runIndex, double pen, Result& result);
  double AdvanceAtLineEnd(const TTextTab& stop, double pen) const;
  double AdvanceToStop(const TTextTab& stop, double pen, PLIndex runIndex, PLIndex tab) const;
  double HalfOfMissingPoint(PLIndex runIndex, const PLCharacterSet& terminators) const;
  double CalculateCylinderWidth(PLIndex runIndex, PLIndex tab, double maximum,
                                const PLCharacterSet* terminators = nullptr) const;
  PLIndex FirstGlyph(const TStorageRange& glyphs) const { return fDirection > 0 ? 0 : glyphs.Length() - 1; }

  TLine& fLine;
  const TCharStream& fText;
  const int fDirection;  // in which the line is filled: -1 from its right end
  double fLimit = 0;
  double fLastStop = -std::numeric_limits<double>::infinity();  // no tab goes there twice
  PLIndex fTextEnd = std::numeric_limits<PLIndex>::max();       // of a finished line, without white space
};
