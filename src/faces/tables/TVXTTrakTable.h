// Tracking by point size, from a font's 'trak' table: text is set looser the smaller it is.
#pragma once

#include "platform/facereader/TableView.h"

// What can't be read means no tracking.
class TVXTTrakTable {
 public:
  explicit TVXTTrakTable(TableView table) : fTable(table) {}

  explicit operator bool() const { return bool(fTable); }
  // In font units, interpolated between the table's sizes and tracks. Track 0 is normal, below 0 tight.
  double UnscaledTrackAmountForSize(double pointSize, bool vertical, double track) const;

 private:
  TableView fTable;
};
