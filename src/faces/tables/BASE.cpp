/*
 * Finds the baselines of a script by following offsets from the header to an axis, from there to
 * its tags and its scripts, and on to the script's values. The constructor keeps the table only
 * when it can read the version, and the queries start from that view through AxisTable. An offset
 * of 0 means that a part is absent, and is turned into an empty view or list before it is
 * followed. The results are views into the table's bytes, not copies.
 */
#include "faces/tables/BASE.h"

#include <algorithm>

#include "faces/tables/LayoutTables.h"
#include "faces/tables/ScriptTags.h"

namespace OTL {
namespace {

struct BASEHeader {
  BE16 majorVersion, minorVersion;
  BE16 horizAxisOffset, vertAxisOffset;
};
// Version 1.1 adds one offset to the same first 8 bytes, so the constructor reads this form only
// when the minor version is not 0.
struct BASEHeader11 : BASEHeader {
  BE32 itemVarStoreOffset;
};
struct BaseAxis {
  BE16 baseTagListOffset, baseScriptListOffset;
};
struct BaseScript {  // records of language systems follow
  BE16 baseValuesOffset, defaultMinMaxOffset;
};
struct BaseValues {  // the offsets of the coordinates follow
  BE16 defaultBaselineIndex;
};
static_assert(sizeof(BASEHeader) == 8 && sizeof(BASEHeader11) == 12);

constexpr uint32_t kBaselines[] = {Tag("hang"), Tag("icfb"), Tag("icfl"), Tag("icfr"), Tag("icft"),
                                   Tag("ideo"), Tag("idtp"), Tag("math"), Tag("romn")};

// The baseline tags of an axis; empty when they do not fit.
Array<BE32> BaseTagList(TableView axis) {
  const uint16_t offset = axis.header<BaseAxis>().baseTagListOffset;
  return offset ? CountedArray<BE32>(axis.from(offset)) : Array<BE32>();
}

TableView BaseScriptList(TableView axis) {
  const uint16_t offset = axis.header<BaseAxis>().baseScriptListOffset;
  return offset ? axis.from(offset) : TableView();
}

// Also by the script's oldest tag, as 'deva' for 'dev2'. Of several the last one counts.
uint16_t FindScript(Array<TagRecord> scripts, uint32_t tag) {
  uint16_t offset = 0;
  // The older tag is tried only when the given one led to no offset. The inner loop has no early
  // exit, which is what makes the last of several records count.
  for (const uint32_t wanted : {tag, OldestScriptTag(tag)}) {
    for (const TagRecord& record : scripts)
      if (record.tag == wanted) offset = record.offset;
    if (offset) break;
  }
  return offset;
}

}  // namespace

BASE::BASE(TableView table) {
  const auto& header = table.header<BASEHeader>();
  const auto* const header11 = header.minorVersion ? table.record<BASEHeader11>() : nullptr;
  // A table that claims a minor version but is too short for the 12 bytes of the longer header
  // stays empty.
  if (header.majorVersion != 1 || (header.minorVersion && !header11)) return;
  fTable = table;
  if (header11 && header11->itemVarStoreOffset)
    fVariations.Initialize(table.from(header11->itemVarStoreOffset));
}

TableView BASE::AxisTable(Axis axis) const {
  const auto& header = fTable.header<BASEHeader>();
  const uint16_t offset = axis == Axis::Horizontal ? header.horizAxisOffset : header.vertAxisOffset;
  return offset && fTable.record<BaseAxis>(offset) ? fTable.from(offset) : TableView();
}

bool BASE::HasScriptSpecificMetrics() const {
  for (const Axis axis : {Axis::Horizontal, Axis::Vertical}) {
    for (const uint32_t tag : BaseTagList(AxisTable(axis))) {
      // One tag outside these nine is enough, on either axis.
      if (std::find(std::begin(kBaselines), std::end(kBaselines), tag) == std::end(kBaselines)) return true;
    }
  }
  return false;
}

bool BASE::HasSoundAxes() const {
  const auto isSound = [this](Axis axis) {
    const TableView table = AxisTable(axis);
    if (!table) return true;
    const TableView tags = table.from(table.header<BaseAxis>().baseTagListOffset);
    // A tag list that does not fit reads as empty, so its size differs from the count written in
    // the table: 0 against 5, for example. The script records have to fit as well.
    return BaseTagList(table).size() == CountOf(tags) && TagList(BaseScriptList(table));
  };
  return isSound(Axis::Horizontal) && isSound(Axis::Vertical);
}

bool BASE::DefinesBaseTag(Axis axis, uint32_t tag) const {
  const Array<BE32> tags = BaseTagList(AxisTable(axis));
  return std::find(tags.begin(), tags.end(), tag) != tags.end();
}

std::optional<BASE::ScriptBaselines> BASE::BaselinesOfScript(Axis axis, uint32_t scriptTag,
                                                             Fallback fallback) const {
  const TableView table = AxisTable(axis), list = BaseScriptList(table);
  const auto scripts = CountedArray<TagRecord>(list);
  uint16_t offset = scriptTag ? FindScript(scripts, scriptTag) : 0;
  // A script tag of 0 skips the search by name: it gives the first script with a fallback, and
  // nothing without one.
  if (!offset && fallback == Fallback::AnyScript) {
    if (scriptTag) offset = FindScript(scripts, Tag("DFLT"));
    if (scriptTag && !offset) offset = FindScript(scripts, Tag("latn"));
    if (!offset) offset = scripts[0].offset;
  }
  const TableView script = offset ? list.from(offset) : TableView();
  const auto& header = script.header<BaseScript>();
  // The script's records of language systems must fit too, although only its own baselines are
  // read. Without an offset to them the script has none.
  if (!TagList(script, sizeof(header)) || !header.baseValuesOffset) return {};
  const TableView values = script.from(header.baseValuesOffset);
  const ScriptBaselines found{BaseTagList(table), values, CountedArray<BE16>(values, sizeof(BaseValues)),
                              values.header<BaseValues>().defaultBaselineIndex};
  // Tags and coordinates belong together by index, so CoordAt can be used with the index of a tag
  // only if both lists are equally long. Four tags with three offsets give no result.
  if (found.offsets.empty() || found.offsets.size() != found.tags.size()) return {};
  return found;
}

}  // namespace OTL
