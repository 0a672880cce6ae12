// The common tables of 'GSUB' and 'GPOS': ScriptList, FeatureList and LookupList, and the Script, LangSys,
// Feature and Lookup tables in them.
//
// Every reader gets a view that begins at its table and ends with GSUB or GPOS, since tables point anywhere
// after themselves. What does not fit counts as absent, and an absent table is empty.
#pragma once

#include "platform/facereader/TableView.h"

namespace OTL {

// Subtables, Coverage, ClassDef and Anchor tables begin with it.
inline uint16_t FormatOf(TableView table) { return table.u16(0); }

// Tables that are a list begin with it.
inline uint16_t CountOf(TableView list) { return list.u16(0); }

// The records behind a count of 16 bits; empty when not all of them fit.
template <class Record>
Array<Record> CountedArray(TableView table, size_t countAt = 0) {
  return table.array<Record>(countAt + sizeof(BE16), table.u16(countAt));
}

// What 'GSUB' and 'GPOS' begin with. An offset of 0 leads to no table.
struct LayoutHeader {
  BE16 majorVersion, minorVersion;
  BE16 scriptListOffset, featureListOffset, lookupListOffset;
};
struct LayoutHeader11 : LayoutHeader {
  BE32 featureVariationsOffset;
};
static_assert(sizeof(LayoutHeader) == 10 && sizeof(LayoutHeader11) == 14);

bool HasLayoutHeader(TableView layout);  // of a known version, and whole

// Offsets count from the first byte of the list that holds the record.
struct TagRecord {
  BE32 tag;
  BE16 offset;
};
static_assert(sizeof(TagRecord) == 6);

// A table of records after their count, which a header may precede. Absent unless all of them fit.
template <class Record>
struct RecordList {
  TableView table;
  Array<Record> records;

  RecordList() = default;
  explicit RecordList(TableView list, size_t countAt = 0) {
    if (!list.holds(countAt + sizeof(BE16), list.u16(countAt) * sizeof(Record))) return;
    table = list;
    records = CountedArray<Record>(list, countAt);
  }
  explicit operator bool() const { return bool(table); }
};
using TagList = RecordList<TagRecord>;
using LookupListTable = RecordList<BE16>;

TagList GetScriptListTable(TableView layout);
TagList GetFeatureListTable(TableView layout);
LookupListTable GetLookupListTable(TableView layout);

// A language system: the features that one language uses in a script.
class LangSysTable {
 public:
  LangSysTable() = default;
  explicit LangSysTable(TableView table) : fFeatures(table, sizeof(Header)) {}

  explicit operator bool() const { return bool(fFeatures); }
  uint16_t RequiredFeatureIndex() const {  // 0xFFFF: none
    return fFeatures.table.header<Header>().requiredFeatureIndex;
  }
  const Array<BE16>& FeatureIndices() const { return fFeatures.records; }

 private:
  struct Header {
    BE16 lookupOrderOffset, requiredFeatureIndex;
  };

  RecordList<BE16> fFeatures;
};

class ScriptTable {
 public:
  ScriptTable() = default;
  explicit ScriptTable(TableView table) : fTable(table.record<Header>() ? table : TableView()) {}

  explicit operator bool() const { return bool(fTable); }
  uint16_t DefaultLangSysOffset() const { return fTable.header<Header>().defaultLangSysOffset; }  // 0: none
  Array<TagRecord> LangSysRecords() const {
    return fTable.arrayThatFits<TagRecord>(sizeof(Header), fTable.header<Header>().langSysCount);
  }
  LangSysTable LangSysAt(uint16_t offset) const {
    return offset ? LangSysTable(fTable.from(offset)) : LangSysTable();
  }

 private:
  struct Header {
    BE16 defaultLangSysOffset, langSysCount;
  };

  TableView fTable;
};

class FeatureTable {
 public:
  FeatureTable() = default;
  explicit FeatureTable(TableView table) : fLookups(table, sizeof(Header)) {}

  explicit operator bool() const { return bool(fLookups); }
  const Array<BE16>& LookupIndices() const { return fLookups.records; }
  TableView Params() const {
    const uint16_t offset = fLookups.table.header<Header>().paramsOffset;
    return offset ? fLookups.table.from(offset) : TableView();
  }

 private:
  struct Header {
    BE16 paramsOffset;
  };

  RecordList<BE16> fLookups;
};

enum LookupFlag : uint16_t {
  kRightToLeft = 0x1,
  kIgnoreBaseGlyphs = 0x2,
  kIgnoreLigatures = 0x4,
  kIgnoreMarks = 0x8,
  kUseMarkFilteringSet = 0x10,
  kMarkAttachmentType = 0xFF00,
  // A lookup with none of these passes over no glyph.
  kIgnoresGlyphs =
      kIgnoreBaseGlyphs | kIgnoreLigatures | kIgnoreMarks | kUseMarkFilteringSet | kMarkAttachmentType,
};

// A subtable and the lookup type that it has, both empty when there is none.
struct LookupSubtable {
  TableView table;
  uint16_t type = 0;
};

// A lookup: a type, flags and subtables, of which the first that matches is applied.
class LookupTable {
 public:
  LookupTable() = default;
  explicit LookupTable(TableView table);

  explicit operator bool() const { return bool(fSubtables); }
  uint16_t Type() const { return fSubtables.table.header<Header>().type; }
  uint16_t Flag() const { return fSubtables.table.header<Header>().flag; }
  size_t SubtableCount() const { return fSubtables.records.size(); }
  TableView SubtableAt(size_t index) const {
    return index < SubtableCount() ? fSubtables.table.from(fSubtables.records[index]) : TableView();
  }
  uint16_t MarkFilteringSet() const { return fSubtables.table.u16(EndOfSubtableOffsets()); }

 private:
  struct Header {
    BE16 type, flag;
  };
  size_t EndOfSubtableOffsets() const { return sizeof(Header) + sizeof(BE16) * (1 + SubtableCount()); }

  RecordList<BE16> fSubtables;
};

// What subtables of all lookup types begin with, but format 3 of contextual ones.
struct SubtableHeader {
  BE16 format;
  BE16 coverageOffset;
};
static_assert(sizeof(SubtableHeader) == 4);

// Extensions lead to subtables that lie too far away for an offset of 16 bits.
enum GSUBLookupType : uint16_t {
  kSingleSubstitution = 1,
  kMultipleSubstitution,
  kAlternateSubstitution,
  kLigatureSubstitution,
  kContextualSubstitution,
  kChainedSubstitution,
  kGSUBExtension,
  kReverseChainedSubstitution,
};
enum GPOSLookupType : uint16_t {
  kSinglePositioning = 1,
  kPairPositioning,
  kCursiveAttachment,
  kMarkToBaseAttachment,
  kMarkToLigatureAttachment,
  kMarkToMarkAttachment,
  kContextualPositioning,
  kChainedPositioning,
  kGPOSExtension,
};

// An extension that leads to another one, or out of the table, gives no table and its own type.
LookupSubtable ResolveLookupSubtableWithIndex(const LookupTable& lookup, size_t index,
                                              uint16_t extensionType = kGSUBExtension);

// The iterators call visit(tag, table, stop). It answers false to give up, and then so does the iterator,
// or sets `stop` when it has seen enough. They also answer false at the first table that does not fit.

template <class Visit>
bool IterateScriptTables(TableView layout, Visit&& visit) {
  const TagList scripts = GetScriptListTable(layout);
  bool stop = false;
  for (const TagRecord& record : scripts.records) {
    const ScriptTable script(scripts.table.from(record.offset));
    if (!script || !visit(uint32_t(record.tag), script, stop)) return false;
    if (stop) break;
  }
  return bool(scripts);
}

// The default language system comes first, with tag 0. A record without a table brings an absent one,
// and so does a script that has no language systems at all.
template <class Visit>
bool IterateLangSysTables(const ScriptTable& script, Visit&& visit) {
  const auto visitAt = [&](uint32_t tag, uint16_t offset, bool& stop) {
    const LangSysTable langSys = script.LangSysAt(offset);
    return (langSys || !offset) && visit(tag, langSys, stop);
  };
  const Array<TagRecord> records = script.LangSysRecords();
  bool stop = false;
  if (script.DefaultLangSysOffset() || records.empty()) {
    if (!visitAt(0, script.DefaultLangSysOffset(), stop)) return false;
  }
  for (size_t i = 0; i < records.size() && !stop; ++i) {
    if (!visitAt(records[i].tag, records[i].offset, stop)) return false;
  }
  return true;
}

// All features of the font that have lookups.
template <class Visit>
bool IterateFeatureTables(TableView layout, const TagList& features, Visit&& visit) {
  const LookupListTable lookups = GetLookupListTable(layout);
  if (!features || !lookups) return false;
  bool stop = false;
  for (size_t i = 0; i < features.records.size() && !stop; ++i) {
    const FeatureTable feature(features.table.from(features.records[i].offset));
    if (!feature) return false;
    if (feature.LookupIndices().empty()) continue;
    for (const uint16_t lookup : feature.LookupIndices()) {
      if (lookup >= lookups.records.size()) return false;
    }
    if (!visit(uint32_t(features.records[i].tag), feature, stop)) return false;
  }
  return true;
}

// The features of a language system, without the required one.
template <class Visit>
bool IterateFeatureTables(TableView layout, const LangSysTable& langSys, Visit&& visit) {
  const TagList features = GetFeatureListTable(layout);
  if (!langSys || !features) return false;
  bool stop = false;
  for (size_t i = 0; i < langSys.FeatureIndices().size() && !stop; ++i) {
    const uint16_t index = langSys.FeatureIndices()[i];
    if (index >= features.records.size()) return false;
    const TagRecord& record = features.records[index];
    const FeatureTable feature(features.table.from(record.offset));
    if (!feature || !visit(uint32_t(record.tag), feature, stop)) return false;
  }
  return true;
}

// The default language system of a script, or else its first one.
LangSysTable FirstLangSysTable(const ScriptTable& script);

// The FeatureParams of stylistic sets and character variants: name IDs.
struct StylisticSetFeatureParams {
  BE16 version;
  BE16 uiNameID;
};
struct CharacterVariantFeatureParams {
  BE16 format;
  BE16 featUILabelNameID;
  BE16 featUITooltipTextNameID;
  BE16 sampleTextNameID;
  BE16 numNamedParameters;
  BE16 firstParamUILabelNameID;
  BE16 charCount;
};
static_assert(sizeof(StylisticSetFeatureParams) == 4 && sizeof(CharacterVariantFeatureParams) == 14);

FeatureTable FindFeature(TableView layout, uint32_t tag);  // the first of the list

// Null when the feature has none. The table must outlive the answer.
template <class Params>
const Params* FeatureParamsForTag(TableView layout, uint32_t tag) {
  return FindFeature(layout, tag).Params().template record<Params>();
}

}  // namespace OTL
