// Makes tabs as wide as the way to their stops.
#pragma once

#include "layout/model/TLine.h"

class TTabEngine {
 public:
  struct Result {
    PLIndex stringIndex = -1;  // of the last tab
    double position = 0;
    bool overflowed = false;  // there was no stop left for it
  };

  TTabEngine(TLine& line, const TCharStream& text) : fLine(line), fText(text) {}

  // Of a line that begins at the offset and has room for the width.
  Result ApplyTabs(double offset, double width);

 private:
  TLine& fLine;
  const TCharStream& fText;
};
