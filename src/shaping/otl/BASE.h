// Where the baselines of a font's scripts lie.
#pragma once

#include "platform/facereader/TableView.h"

namespace OTL {

class BASE {
 public:
  explicit BASE(TableView table);

  explicit operator bool() const { return bool(fTable); }
  // Whether it has more than baselines, such as lines that are higher for some scripts.
  bool HasScriptSpecificMetrics() const;

 private:
  TableView fTable;  // empty when it is absent or invalid
};

}  // namespace OTL
