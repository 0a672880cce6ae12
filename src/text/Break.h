// The result of a line break search: how much of a text fits into a width.
#pragma once

#include <functional>

#include "platform/plinth/PLObject.h"

enum BreakFlags : uint8_t {
  kBreakNowhere = 0x01,           // the rest of the line fits
  kBreakRequired = 0x02,          // a mandatory break, after a character that is counted
  kBreakTabs = 0x04,              // there were tabs
  kBreakSpecialWidths = 0x08,     // there were runs that take their width when they stand in a line
  kBreakInCluster = 0x10,         // inside a cluster: unsafe to break
  kBreakNotAcceptedWhole = 0x20,  // left by the caller's function
  kBreakMoreTabs = 0x40,          // the search stopped at a tab, and can be taken up there

  kBreakInexact = kBreakTabs | kBreakSpecialWidths | kBreakInCluster,
};

struct Break {
  uint32_t flags = 0;  // BreakFlags
  PLIndex count = 0;   // characters, from where the search began
  double width = 0;    // of these
};

enum class TabMeasurementBehavior : uint32_t { Skipped = 0, Measured = 1 };

// Asked with the first character of each further run that a line would reach into. An answer other than 0
// ends the line before the run, and goes into the flags.
using BreakAcceptance = std::function<uint8_t(PLIndex character)>;
