/*
 * Reads a 'BASE' table: which baseline tags an axis has and where a script's baselines lie. The
 * constructor keeps the table once its header fits, and lookups then go from the axis to its tag
 * list and script list. Tags and coordinate offsets are matched by position, so BaselinesOfScript
 * gives out a script's values when both lists have the same length. Nothing is copied from the
 * font; the results are views into its data.
 */
#include "fonts/tables/BASE.h"

#include <algorithm>

#include "fonts/tables/LayoutTables.h"
#include "fonts/tables/ScriptTags.h"

namespace OTL {
namespace {

constexpr uint32_t kBaselines[] = {Tag("hang"), Tag("icfb"), Tag("icfl"), Tag("icfr"), Tag("icft"),
                                   Tag("ideo"), Tag("idtp"), Tag("math"), Tag("romn")};

// The baseline tags of an axis; empty when they do not fit.
Array<BE32> BaseTagList(TableView axis) {
  // An offset of zero means that the axis has no tags. Following it would read the axis table
  // itself as a list.
  const TableView list = axis.u16(0) ? axis.from(axis.u16(0)) : TableView();
  return list.array<BE32>(2, list.u16(0));
}

TableView BaseScriptList(TableView axis) { return axis.u16(2) ? axis.from(axis.u16(2)) : TableView(); }

// Also by the script's oldest tag, as 'deva' for 'dev2'. Of several the last one counts.
uint16_t FindScript(Array<TagRecord> scripts, uint32_t tag) {
  uint16_t offset = 0;
  for (const uint32_t wanted : {tag, OldestScriptTag(tag)}) {
    for (const TagRecord& record : scripts)
      if (record.tag == wanted) offset = record.offset;
    // An exact match wins over the oldest tag. A record with offset zero counts as not found, so
    // the search goes on.
    if (offset) break;
  }
  return offset;
}

}  // namespace

BASE::BASE(TableView table) {
  // Minor versions above 0 add a 32-bit offset to the variations, which makes the header 12 bytes
  // long instead of 8.
  const size_t headerSize = table.u16(2) == 0 ? 8 : 12;
  if (table.u16(0) != 1 || !table.holds(0, headerSize)) return;
  fTable = table;
  if (headerSize == 12 && table.u32(8)) fVariations.Initialize(table.from(table.u32(8)));
}

TableView BASE::AxisTable(Axis axis) const {
  const uint16_t offset = fTable.u16(axis == Axis::Horizontal ? 4 : 6);
  return offset && fTable.holds(offset, 4) ? fTable.from(offset) : TableView();
}

bool BASE::HasScriptSpecificMetrics() const {
  for (const Axis axis : {Axis::Horizontal, Axis::Vertical}) {
    for (const uint32_t tag : BaseTagList(AxisTable(axis))) {
      // One tag outside the known baselines, on either axis, is enough.
      if (std::find(std::begin(kBaselines), std::end(kBaselines), tag) == std::end(kBaselines)) return true;
    }
  }
  return false;
}

bool BASE::HasSoundAxes() const {
  return std::ranges::all_of(
      std::initializer_list<Axis>{Axis::Horizontal, Axis::Vertical}, [this](Axis axis) {
        const TableView table = AxisTable(axis), scripts = BaseScriptList(table);
        // An axis that is absent has nothing that could be broken, so it passes.
        if (!table) return true;
        // An array that does not fit comes out empty, so its size differs from the count in the
        // font and shows the damage.
        return BaseTagList(table).size() == table.from(table.u16(0)).u16(0) && scripts.holds(0, 2) &&
               scripts.array<TagRecord>(2, scripts.u16(0)).size() == scripts.u16(0);
      });
}

bool BASE::DefinesBaseTag(Axis axis, uint32_t tag) const {
  const Array<BE32> tags = BaseTagList(AxisTable(axis));
  return std::find(tags.begin(), tags.end(), tag) != tags.end();
}

std::optional<BASE::ScriptBaselines> BASE::BaselinesOfScript(Axis axis, uint32_t scriptTag,
                                                             Fallback fallback) const {
  const TableView table = AxisTable(axis), list = BaseScriptList(table);
  const auto scripts = list.array<TagRecord>(2, list.u16(0));
  uint16_t offset = scriptTag ? FindScript(scripts, scriptTag) : 0;
  // The order is the script itself, 'DFLT', 'latn' and then the first script listed. A tag of zero
  // goes straight to the first one.
  if (!offset && fallback == Fallback::AnyScript) {
    if (scriptTag) offset = FindScript(scripts, Tag("DFLT"));
    if (scriptTag && !offset) offset = FindScript(scripts, Tag("latn"));
    if (!offset) offset = scripts[0].offset;
  }
  const TableView script = offset ? list.from(offset) : TableView();
  // Six bytes of fixed fields come before the language records. A script without a table of values
  // has no baselines to give.
  if (!script.holds(0, 6 + script.u16(4) * sizeof(TagRecord)) || !script.u16(0)) return {};
  ScriptBaselines found{BaseTagList(table), script.from(script.u16(0)), {}, 0};
  found.offsets = found.values.array<BE16>(4, found.values.u16(2));
  found.defaultIndex = found.values.u16(0);
  if (found.offsets.empty() || found.offsets.size() != found.tags.size()) return {};
  return found;
}

}  // namespace OTL
