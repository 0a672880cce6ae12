// Where the baselines of a font's scripts lie.
#pragma once

#include <optional>

#include "platform/facereader/ItemVariationStore.h"

namespace OTL {

class BASE {
 public:
  explicit BASE(TableView table);

  explicit operator bool() const { return bool(fTable); }
  // Whether it has more than baselines, such as lines that are higher for some scripts.
  bool HasScriptSpecificMetrics() const;
  const ItemVariationStore& Variations() const { return fVariations; }

  enum class Axis : bool { Horizontal, Vertical };
  bool HasSoundAxes() const;  // all that the table names are whole
  bool DefinesBaseTag(Axis axis, uint32_t tag) const;

  // The baselines of a script. Each has a tag and a table with its place, which may be absent.
  struct ScriptBaselines {
    Array<BE32> tags;
    TableView values;
    Array<BE16> offsets;  // into the values
    uint16_t defaultIndex;

    TableView CoordAt(size_t index) const {
      return offsets[index] ? values.from(offsets[index]) : TableView();
    }
  };
  // With a fallback, another script stands in for one that the font does not have.
  enum class Fallback : bool { None, AnyScript };
  std::optional<ScriptBaselines> BaselinesOfScript(Axis axis, uint32_t scriptTag, Fallback fallback) const;

 private:
  TableView AxisTable(Axis axis) const;

  TableView fTable;  // empty when it is absent or invalid
  ItemVariationStore fVariations;
};

}  // namespace OTL
