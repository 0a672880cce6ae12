// Where the fields lie in 'GSUB', 'GPOS' and 'GDEF' and the tables within them: offsets in bytes, named as in
// the OpenType format. An array follows its count.
// https://learn.microsoft.com/typography/opentype/spec/chapter2
#pragma once

#include "platform/facereader/TableView.h"

namespace OTL {

// Subtables, Coverage, ClassDef and Anchor tables begin with it.
inline uint16_t FormatOf(TableView table) { return table.u16(0); }

// The three tables themselves, FeatureVariations and FeatureTableSubstitution begin with these.
inline uint16_t MajorVersionOf(TableView table) { return table.u16(0); }
inline uint16_t MinorVersionOf(TableView table) { return table.u16(2); }

// What an offset of 16 bits leads to; with an offset of 0 that is the table itself.
inline TableView TableAt(TableView parent, size_t offsetField) {
  return parent.from(parent.u16(offsetField));
}

// The records behind a count of 16 bits; empty when not all of them fit.
template <class Record>
Array<Record> CountedArray(TableView table, size_t countField) {
  return table.array<Record>(countField + sizeof(BE16), table.u16(countField));
}

struct LayoutHeaderField {
  static constexpr size_t kScriptListOffset = 4, kFeatureListOffset = 6, kLookupListOffset = 8,
                          kFeatureVariationsOffset = 10, kSizeOfVersion10 = 10, kSizeOfVersion11 = 14;
};
struct GDEFHeaderField {
  static constexpr size_t kGlyphClassDefOffset = 4, kMarkAttachClassDefOffset = 10,
                          kMarkGlyphSetsDefOffset = 12, kItemVarStoreOffset = 14;
};
struct MarkGlyphSetsField {
  static constexpr size_t kCount = 2;
};
struct VariationIndexField {
  static constexpr size_t kOuterIndex = 0, kInnerIndex = 2, kDeltaFormat = 4;
};
struct ScriptField {
  static constexpr size_t kDefaultLangSysOffset = 0, kLangSysCount = 2, kLangSysRecords = 4;
};
struct LangSysField {
  static constexpr size_t kRequiredFeatureIndex = 2, kFeatureIndexCount = 4, kFeatureIndices = 6;
};
struct FeatureField {
  static constexpr size_t kParamsOffset = 0, kLookupIndexCount = 2, kLookupListIndices = 4;
};
struct FeatureVariationsField {
  static constexpr size_t kRecordCount = 4, kRecords = 8;
};
struct FeatureSubstitutionField {
  static constexpr size_t kCount = 4, kRecords = 6;
};
struct LookupField {
  static constexpr size_t kType = 0, kFlag = 2, kSubtableCount = 4, kSubtableOffsets = 6;
};
struct ExtensionField {
  static constexpr size_t kLookupType = 2, kOffset = 4, kSize = 8;
};
struct CoverageField {
  static constexpr size_t kCount = 2, kRecords = 4;
};
struct ClassDef1Field {
  static constexpr size_t kStartGlyphID = 2, kGlyphCount = 4, kClassValues = 6;
};
struct ClassDef2Field {
  static constexpr size_t kRangeCount = 2, kRangeRecords = 4;
};
// Of all lookup types, but format 3 of context rules
struct SubtableField {
  static constexpr size_t kCoverageOffset = 2;
};
// Also chained
struct Context1Field {
  static constexpr size_t kRuleSetCount = 4;
};
struct Context2Field {
  static constexpr size_t kClassDefOffset = 4, kRuleSetCount = 6;
};
struct Context3Field {
  static constexpr size_t kGlyphCount = 2, kCoverageOffsets = 6;
};
struct ChainedContext2Field {
  static constexpr size_t kBacktrackClassDefOffset = 4, kInputClassDefOffset = 6,
                          kLookaheadClassDefOffset = 8, kRuleSetCount = 10;
};
struct ChainedContext3Field {
  static constexpr size_t kBacktrackGlyphCount = 2, kBacktrackCoverageOffsets = 4;
};
struct SingleSubstField {
  static constexpr size_t kDeltaGlyphID = 4, kGlyphCount = 4, kHeaderSize = 6;
};
// Multiple, alternate and ligature substitution
struct ListSubstField {
  static constexpr size_t kListCount = 4, kListOffsets = 6;
};
struct LigatureField {
  static constexpr size_t kGlyph = 0, kComponentCount = 2, kComponentGlyphIDs = 4;
};
struct ReverseChainSubstField {
  static constexpr size_t kBacktrackGlyphCount = 4;
};
struct SinglePosField {
  static constexpr size_t kValueFormat = 4, kValueOfFormat1 = 6, kValueCount = 6, kValueRecords = 8;
};
struct PairPosField {
  static constexpr size_t kValueFormat1 = 4, kValueFormat2 = 6, kPairSetCount = 8, kClassDef1Offset = 8,
                          kClassDef2Offset = 10, kClass1Count = 12, kClass2Count = 14, kClass1Records = 16;
};
struct CursivePosField {
  static constexpr size_t kEntryExitCount = 4;
};
// Mark to base, to ligature and to mark
struct MarkPosField {
  static constexpr size_t kAttachmentCoverageOffset = 4, kMarkClassCount = 6, kMarkArrayOffset = 8,
                          kAttachmentArrayOffset = 10;
};
struct AnchorField {
  static constexpr size_t kXCoordinate = 2, kYCoordinate = 4, kSizeOfFormat1 = 6, kXDeviceOffset = 6,
                          kYDeviceOffset = 8;
};
// MarkArray, BaseArray, PairSet and all else that is a count and records
struct ListField {
  static constexpr size_t kCount = 0, kRecords = 2;
};

// Whether a 'GSUB' or 'GPOS' table is of a known version and holds the header of that.
inline bool HasLayoutHeader(TableView table) {
  const size_t size =
      MinorVersionOf(table) ? LayoutHeaderField::kSizeOfVersion11 : LayoutHeaderField::kSizeOfVersion10;
  return MajorVersionOf(table) <= 1 && table.holds(0, size);
}

}  // namespace OTL
