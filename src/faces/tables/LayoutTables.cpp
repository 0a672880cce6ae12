/*
 * Follows the offsets in the header of GSUB or GPOS to the script, feature and lookup lists, and
 * resolves a lookup's subtables through extensions. The three lists go through ListAt, so an
 * offset of 0 and a list that does not fit both give an empty one. FindFeature searches these
 * lists, and failures come back as empty tables.
 */
#include "faces/tables/LayoutTables.h"

namespace OTL {
namespace {

template <class Record>
RecordList<Record> ListAt(TableView layout, uint16_t offset) {
  // With an offset of 0, from() would give the layout table itself, and its major version would be
  // read as a count.
  return offset ? RecordList<Record>(layout.from(offset)) : RecordList<Record>();
}

struct ExtensionSubtable {
  BE16 format, lookupType;
  BE32 offset;
};
static_assert(sizeof(ExtensionSubtable) == 8);

}  // namespace

bool HasLayoutHeader(TableView layout) {
  const auto* const header = layout.record<LayoutHeader>();
  return header && header->majorVersion <= 1 && (!header->minorVersion || layout.record<LayoutHeader11>());
}

TagList GetScriptListTable(TableView layout) {
  return ListAt<TagRecord>(layout, layout.header<LayoutHeader>().scriptListOffset);
}
TagList GetFeatureListTable(TableView layout) {
  return ListAt<TagRecord>(layout, layout.header<LayoutHeader>().featureListOffset);
}
LookupListTable GetLookupListTable(TableView layout) {
  return ListAt<BE16>(layout, layout.header<LayoutHeader>().lookupListOffset);
}

LookupTable::LookupTable(TableView table) : fSubtables(table, sizeof(Header)) {
  // The set's index follows the subtable offsets: with 3 subtables it lies at 4 + 2 * (1 + 3) =
  // 12. Without room for it the whole lookup becomes absent.
  if (Flag() & kUseMarkFilteringSet && !table.holds(EndOfSubtableOffsets(), sizeof(BE16))) fSubtables = {};
}

// For GPOS, pass kGPOSExtension: the default, 7, is contextual positioning there.
LookupSubtable ResolveLookupSubtableWithIndex(const LookupTable& lookup, size_t index,
                                              uint16_t extensionType) {
  const TableView subtable = lookup.SubtableAt(index);
  if (!subtable.holds(0, sizeof(BE16))) return {};
  if (lookup.Type() != extensionType) return {subtable, lookup.Type()};
  const auto& extension = subtable.header<ExtensionSubtable>();
  if (extension.format != 1) return {};
  // This offset counts from the extension subtable, not from the lookup.
  const TableView target = subtable.from(extension.offset);
  if (extension.lookupType == extensionType || !target.holds(0, sizeof(BE16))) return {{}, extensionType};
  return {target, extension.lookupType};
}

LangSysTable FirstLangSysTable(const ScriptTable& script) {
  if (script.DefaultLangSysOffset()) return script.LangSysAt(script.DefaultLangSysOffset());
  const auto records = script.LangSysRecords();
  return records.empty() ? LangSysTable() : script.LangSysAt(records[0].offset);
}

FeatureTable FindFeature(TableView layout, uint32_t tag) {
  const TagList features = GetFeatureListTable(layout);
  // Without a lookup list, no feature is found, even if its tag is listed.
  if (!GetLookupListTable(layout)) return {};
  for (const TagRecord& record : features.records) {
    if (record.tag == tag) return FeatureTable(features.table.from(record.offset));
  }
  return {};
}

}  // namespace OTL
