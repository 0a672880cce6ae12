// Kerns a view with the font's 'kern' table, the last resort after 'GPOS' and 'kerx'.
#pragma once

#include "faces/tables/KernTable.h"
#include "positioning/kerning/TKerningEngineImplementation.h"

class TVXTKernEngine : TKerningEngineImplementation {
 public:
  TVXTKernEngine(TRunGlue& glyphs, const PLData& table);

  bool HasTable() const { return fTable.IsValid(); }
  // With kerning off only cross-stream subtables apply. False when a subtable is damaged, and then nothing
  // has moved, or when the first glyph cannot move.
  bool KernRuns(SyncState& sync, KerningStatus& status);

 private:
  bool SelectSubtable(const KernSubtable& subtable, bool isKerningOn);
  void ApplySubtable(const KernSubtable& subtable, size_t number);
  void ProcessStateTable(const KernStateTable& table);

  const KernTable fTable;
};
