// Adds the space that the kern and tracking attributes ask for after each letter.
#pragma once

#include "text/TLine.h"

struct TTrackingEngine {
  // Whether any run changed. Runs may be replaced and get more glyphs; the width of the line is left stale.
  static bool TrackRuns(TLine& line, const TCharStream& text, PLRange runs, double amount);
};

struct TSimpleTracking {
  static void TrackRun(TRun& run, double amount);  // every glyph alike; no advance falls below 0
};
