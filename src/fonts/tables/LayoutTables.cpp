/*
 * Opens the tables that GSUB and GPOS have in common, from the lists of scripts, features and
 * lookups down to single subtables. Constructors check that the header and its array fit before
 * they keep the view, so a damaged table stays empty. ResolveLookupSubtableWithIndex hides
 * extension subtables, and callers get the real type and table.
 */
#include "fonts/tables/LayoutTables.h"

namespace OTL {
namespace {

constexpr size_t kScriptListOffset = 4;
constexpr size_t kFeatureListOffset = 6;
constexpr size_t kLookupListOffset = 8;

template <class Record>
RecordList<Record> ListAt(TableView layout, size_t offsetField) {
  // Offset zero means no list; following it would read the header as one.
  const uint16_t offset = layout.u16(offsetField);
  return offset ? RecordList<Record>(layout.from(offset)) : RecordList<Record>();
}

}  // namespace

TagList GetScriptListTable(TableView layout) { return ListAt<TagRecord>(layout, kScriptListOffset); }
TagList GetFeatureListTable(TableView layout) { return ListAt<TagRecord>(layout, kFeatureListOffset); }
LookupListTable GetLookupListTable(TableView layout) { return ListAt<BE16>(layout, kLookupListOffset); }

LangSysTable::LangSysTable(TableView table) {
  const size_t count = table.u16(4);
  if (!table.holds(6, count * sizeof(BE16))) return;
  fTable = table;
  fFeatureIndices = table.array<BE16>(6, count);
}

FeatureTable::FeatureTable(TableView table) {
  const size_t count = table.u16(2);
  if (!table.holds(4, count * sizeof(BE16))) return;
  fTable = table;
  fLookupIndices = table.array<BE16>(4, count);
}

LookupTable::LookupTable(TableView table) {
  const size_t count = table.u16(4);
  // The mark filtering set comes after the subtable offsets and is there when its flag is set. Two
  // subtables then need 6 + 2 * 2 + 2 = 12 bytes.
  const size_t markFilteringSet = table.u16(2) & kUseMarkFilteringSet ? sizeof(BE16) : 0;
  if (!table.holds(6, count * sizeof(BE16) + markFilteringSet)) return;
  fTable = table;
  fSubtableOffsets = table.array<BE16>(6, count);
}

// The extension type differs between GSUB and GPOS, so the caller passes it. Check the type or the
// table before use, since failures give an empty table.
LookupSubtable ResolveLookupSubtableWithIndex(const LookupTable& lookup, size_t index,
                                              uint16_t extensionType) {
  const TableView subtable = lookup.SubtableAt(index);
  if (!subtable.holds(0, 2)) return {};
  if (lookup.Type() != extensionType) return {subtable, lookup.Type()};
  if (!subtable.holds(0, 8) || subtable.u16(0) != 1) return {};
  // The 32-bit offset starts at the extension subtable, not at the lookup.
  const TableView target = subtable.from(subtable.u32(4));
  const uint16_t type = subtable.u16(2);
  // An extension may not lead to another one. The type then stays that of the extension, which
  // callers that look for a real type pass over.
  if (type == extensionType || !target.holds(0, 2)) return {{}, extensionType};
  return {target, type};
}

// Without a default language the first one listed is used, and without languages the result is
// empty.
LangSysTable FirstLangSysTable(const ScriptTable& script) {
  if (script.DefaultLangSysOffset()) return script.LangSysAt(script.DefaultLangSysOffset());
  const auto records = script.LangSysRecords();
  return records.empty() ? LangSysTable() : script.LangSysAt(records[0].offset);
}

// Takes the first feature with the tag, whatever script it belongs to. A layout without lookups
// has no features worth finding.
FeatureTable FindFeature(TableView layout, uint32_t tag) {
  const TagList features = GetFeatureListTable(layout);
  if (!GetLookupListTable(layout)) return {};
  for (const TagRecord& record : features.records) {
    if (record.tag == tag) return FeatureTable(features.table.from(record.offset));
  }
  return {};
}

}  // namespace OTL
