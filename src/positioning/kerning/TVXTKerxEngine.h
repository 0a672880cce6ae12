// Kerns a view and attaches its marks with the font's 'kerx' table.
#pragma once

#include "faces/tables/KerxTable.h"
#include "faces/tables/TVXTAnkrTable.h"
#include "positioning/TVXTControlPointAccess.h"
#include "positioning/kerning/TKerningEngineImplementation.h"

class TVXTKerxEngine : TKerningEngineImplementation {
 public:
  TVXTKerxEngine(TRunGlue& glyphs, const PLData& table);

  bool HasTable() const { return fTable.IsValid(); }
  // With kerning off only cross-stream and attachment subtables apply. False when a subtable is damaged, and
  // then nothing is kerned, or when the first glyph cannot move.
  bool KernRuns(SyncState& sync, KerningStatus& status);

 private:
  bool Applies(const KerxSubtable& subtable, size_t number, bool isKerningOn);
  void ApplySubtable(const KerxSubtable& subtable, size_t number, SyncState& sync);

  void ProcessOrderedList(const KerxSubtable& subtable, size_t number);
  void ProcessIndexArray(const KerxSubtable& subtable);
  std::span<const double> GetTupleScalars(size_t count);
  std::optional<int16_t> SumOfDeltas(Array<BEI16> deltas);

  void ProcessContextual(const KerxStateTable& table, bool isDescending);
  void ProcessAttachments(const KerxStateTable& table, bool isDescending, SyncState& sync);
  std::optional<DRPoint> AttachmentOffset(const KerxStateTable& table, const KerxStateTable::Entry& entry,
                                          uint16_t mark, uint16_t current);
  const TVXTAnkrTable& Anchors();
  const TVXTControlPointAccess& ControlPoints();

  const KerxTable fTable;
  // These three on first need.
  TInlineVector<double, 8> fScalars;
  std::optional<TVXTAnkrTable> fAnchors;
  std::optional<TVXTControlPointAccess> fControlPoints;
};
