// Tracking by point size: text is set looser the smaller it is.
#pragma once

#include "platform/facereader/TableView.h"

// Not built yet: the reader of 'trak' tables. An unreadable table means no tracking.
class TVXTTrakTable {
 public:
  explicit TVXTTrakTable(TableView) {}

  explicit operator bool() const { return false; }
  double UnscaledTrackAmountForSize(double, bool, double) const { return 0; }
};
