#include "faces/tables/BASE.h"

#include <algorithm>

#include "faces/tables/LayoutFields.h"
#include "faces/tables/LayoutTables.h"
#include "faces/tables/ScriptTags.h"

namespace OTL {
namespace {

struct BASEHeaderField {
  static constexpr size_t kHorizAxisOffset = 4, kVertAxisOffset = 6, kItemVarStoreOffset = 8,
                          kSizeOfVersion10 = 8, kSizeOfVersion11 = 12;
};
struct BaseAxisField {
  static constexpr size_t kBaseTagListOffset = 0, kBaseScriptListOffset = 2, kSize = 4;
};
struct BaseScriptField {
  static constexpr size_t kBaseValuesOffset = 0, kBaseLangSysCount = 4, kBaseLangSysRecords = 6;
};
struct BaseValuesField {
  static constexpr size_t kDefaultBaselineIndex = 0, kBaseCoordCount = 2;
};

constexpr uint32_t kBaselines[] = {Tag("hang"), Tag("icfb"), Tag("icfl"), Tag("icfr"), Tag("icft"),
                                   Tag("ideo"), Tag("idtp"), Tag("math"), Tag("romn")};

// The baseline tags of an axis; empty when they do not fit.
Array<BE32> BaseTagList(TableView axis) {
  if (!axis.u16(BaseAxisField::kBaseTagListOffset)) return {};
  return CountedArray<BE32>(TableAt(axis, BaseAxisField::kBaseTagListOffset), ListField::kCount);
}

TableView BaseScriptList(TableView axis) {
  const uint16_t offset = axis.u16(BaseAxisField::kBaseScriptListOffset);
  return offset ? axis.from(offset) : TableView();
}

// Also by the script's oldest tag, as 'deva' for 'dev2'. Of several the last one counts.
uint16_t FindScript(Array<TagRecord> scripts, uint32_t tag) {
  uint16_t offset = 0;
  for (const uint32_t wanted : {tag, OldestScriptTag(tag)}) {
    for (const TagRecord& record : scripts)
      if (record.tag == wanted) offset = record.offset;
    if (offset) break;
  }
  return offset;
}

}  // namespace

BASE::BASE(TableView table) {
  const bool isVersion10 = MinorVersionOf(table) == 0;
  const size_t headerSize =
      isVersion10 ? BASEHeaderField::kSizeOfVersion10 : BASEHeaderField::kSizeOfVersion11;
  if (MajorVersionOf(table) != 1 || !table.holds(0, headerSize)) return;
  fTable = table;
  const uint32_t storeOffset = isVersion10 ? 0 : table.u32(BASEHeaderField::kItemVarStoreOffset);
  if (storeOffset) fVariations.Initialize(table.from(storeOffset));
}

TableView BASE::AxisTable(Axis axis) const {
  const uint16_t offset = fTable.u16(axis == Axis::Horizontal ? BASEHeaderField::kHorizAxisOffset
                                                              : BASEHeaderField::kVertAxisOffset);
  return offset && fTable.holds(offset, BaseAxisField::kSize) ? fTable.from(offset) : TableView();
}

bool BASE::HasScriptSpecificMetrics() const {
  for (const Axis axis : {Axis::Horizontal, Axis::Vertical}) {
    for (const uint32_t tag : BaseTagList(AxisTable(axis))) {
      if (std::find(std::begin(kBaselines), std::end(kBaselines), tag) == std::end(kBaselines)) return true;
    }
  }
  return false;
}

bool BASE::HasSoundAxes() const {
  return std::ranges::all_of(
      std::initializer_list<Axis>{Axis::Horizontal, Axis::Vertical}, [this](Axis axis) {
        const TableView table = AxisTable(axis), scripts = BaseScriptList(table);
        if (!table) return true;
        const TableView tags = TableAt(table, BaseAxisField::kBaseTagListOffset);
        return BaseTagList(table).size() == tags.u16(ListField::kCount) &&
               scripts.holds(0, ListField::kRecords) &&
               CountedArray<TagRecord>(scripts, ListField::kCount).size() == scripts.u16(ListField::kCount);
      });
}

bool BASE::DefinesBaseTag(Axis axis, uint32_t tag) const {
  const Array<BE32> tags = BaseTagList(AxisTable(axis));
  return std::find(tags.begin(), tags.end(), tag) != tags.end();
}

std::optional<BASE::ScriptBaselines> BASE::BaselinesOfScript(Axis axis, uint32_t scriptTag,
                                                             Fallback fallback) const {
  const TableView table = AxisTable(axis), list = BaseScriptList(table);
  const auto scripts = CountedArray<TagRecord>(list, ListField::kCount);
  uint16_t offset = scriptTag ? FindScript(scripts, scriptTag) : 0;
  if (!offset && fallback == Fallback::AnyScript) {
    if (scriptTag) offset = FindScript(scripts, Tag("DFLT"));
    if (scriptTag && !offset) offset = FindScript(scripts, Tag("latn"));
    if (!offset) offset = scripts[0].offset;
  }
  const TableView script = offset ? list.from(offset) : TableView();
  const size_t scriptSize = BaseScriptField::kBaseLangSysRecords +
                            script.u16(BaseScriptField::kBaseLangSysCount) * sizeof(TagRecord);
  if (!script.holds(0, scriptSize) || !script.u16(BaseScriptField::kBaseValuesOffset)) return {};
  ScriptBaselines found{BaseTagList(table), TableAt(script, BaseScriptField::kBaseValuesOffset), {}, 0};
  found.offsets = CountedArray<BE16>(found.values, BaseValuesField::kBaseCoordCount);
  found.defaultIndex = found.values.u16(BaseValuesField::kDefaultBaselineIndex);
  if (found.offsets.empty() || found.offsets.size() != found.tags.size()) return {};
  return found;
}

}  // namespace OTL
