#include "faces/tables/LayoutTables.h"

namespace OTL {
namespace {

template <class Record>
RecordList<Record> ListAt(TableView layout, size_t offsetField) {
  const uint16_t offset = layout.u16(offsetField);
  return offset ? RecordList<Record>(layout.from(offset)) : RecordList<Record>();
}

}  // namespace

TagList GetScriptListTable(TableView layout) {
  return ListAt<TagRecord>(layout, LayoutHeaderField::kScriptListOffset);
}
TagList GetFeatureListTable(TableView layout) {
  return ListAt<TagRecord>(layout, LayoutHeaderField::kFeatureListOffset);
}
LookupListTable GetLookupListTable(TableView layout) {
  return ListAt<BE16>(layout, LayoutHeaderField::kLookupListOffset);
}

LangSysTable::LangSysTable(TableView table) {
  const size_t count = table.u16(LangSysField::kFeatureIndexCount);
  if (!table.holds(LangSysField::kFeatureIndices, count * sizeof(BE16))) return;
  fTable = table;
  fFeatureIndices = table.array<BE16>(LangSysField::kFeatureIndices, count);
}

FeatureTable::FeatureTable(TableView table) {
  const size_t count = table.u16(FeatureField::kLookupIndexCount);
  if (!table.holds(FeatureField::kLookupListIndices, count * sizeof(BE16))) return;
  fTable = table;
  fLookupIndices = table.array<BE16>(FeatureField::kLookupListIndices, count);
}

LookupTable::LookupTable(TableView table) {
  const size_t count = table.u16(LookupField::kSubtableCount);
  const size_t markFilteringSet = table.u16(LookupField::kFlag) & kUseMarkFilteringSet ? sizeof(BE16) : 0;
  if (!table.holds(LookupField::kSubtableOffsets, count * sizeof(BE16) + markFilteringSet)) return;
  fTable = table;
  fSubtableOffsets = table.array<BE16>(LookupField::kSubtableOffsets, count);
}

LookupSubtable ResolveLookupSubtableWithIndex(const LookupTable& lookup, size_t index,
                                              uint16_t extensionType) {
  const TableView subtable = lookup.SubtableAt(index);
  if (!subtable.holds(0, sizeof(BE16))) return {};
  if (lookup.Type() != extensionType) return {subtable, lookup.Type()};
  if (!subtable.holds(0, ExtensionField::kSize) || FormatOf(subtable) != 1) return {};
  const TableView target = subtable.from(subtable.u32(ExtensionField::kOffset));
  const uint16_t type = subtable.u16(ExtensionField::kLookupType);
  if (type == extensionType || !target.holds(0, sizeof(BE16))) return {{}, extensionType};
  return {target, type};
}

LangSysTable FirstLangSysTable(const ScriptTable& script) {
  if (script.DefaultLangSysOffset()) return script.LangSysAt(script.DefaultLangSysOffset());
  const auto records = script.LangSysRecords();
  return records.empty() ? LangSysTable() : script.LangSysAt(records[0].offset);
}

FeatureTable FindFeature(TableView layout, uint32_t tag) {
  const TagList features = GetFeatureListTable(layout);
  if (!GetLookupListTable(layout)) return {};
  for (const TagRecord& record : features.records) {
    if (record.tag == tag) return FeatureTable(features.table.from(record.offset));
  }
  return {};
}

}  // namespace OTL
