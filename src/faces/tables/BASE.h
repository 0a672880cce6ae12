// The 'BASE' table, versions 1.0 and 1.1: the baselines of each script, on the horizontal and the vertical
// axis.
#pragma once

#include <optional>

#include "platform/facereader/ItemVariationStore.h"

namespace OTL {

class BASE {
 public:
  explicit BASE(TableView table);

  explicit operator bool() const { return bool(fTable); }
  // Whether it has other tags than those of baselines, such as line metrics for some scripts.
  bool HasScriptSpecificMetrics() const;
  const ItemVariationStore& Variations() const { return fVariations; }

  enum class Axis : bool { Horizontal, Vertical };
  bool HasSoundAxes() const;  // all that the table names are whole
  bool DefinesBaseTag(Axis axis, uint32_t tag) const;

  // The BaseValues of a script. Each baseline has a tag and a BaseCoord table, which may be absent.
  struct ScriptBaselines {
    Array<BE32> tags;
    TableView values;
    Array<BE16> offsets;  // into the values
    uint16_t defaultIndex;

    TableView CoordAt(size_t index) const {
      return offsets[index] ? values.from(offsets[index]) : TableView();
    }
  };
  // With a fallback, a script that the font lacks gets 'DFLT', 'latn' or else the first one.
  enum class Fallback : bool { None, AnyScript };
  std::optional<ScriptBaselines> BaselinesOfScript(Axis axis, uint32_t scriptTag, Fallback fallback) const;

 private:
  TableView AxisTable(Axis axis) const;

  TableView fTable;  // empty when it is absent or invalid
  ItemVariationStore fVariations;
};

}  // namespace OTL
