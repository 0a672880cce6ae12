// Limits from the font's 'just' table. A damaged table is reported and dropped.
#pragma once

#include "faces/tables/TVXTJustTable.h"
#include "positioning/justification/TJustEngineImplementation.h"

class TVXTJustEngine final : public TJustEngineImplementation {
 public:
  explicit TVXTJustEngine(const RunOfLine& place);

  bool GenerateMaximas(const Request& request, JustMaximaList& maxima, bool& pendingBoundary) override;
  bool HasPostcompensation() const override { return bool(fTable.Postcompensation()); }
  TPLRef<PLData> PostcompTable() const override;

 private:
  bool AssignCategories();

  TPLRef<PLData> fData;
  TVXTJustTable fTable;
};
