// Where the fields lie in 'GSUB', 'GPOS' and 'GDEF' and the tables within them: offsets in bytes, named as in
// the OpenType format. An array follows its count.
// https://learn.microsoft.com/typography/opentype/spec/chapter2
#pragma once

#include "platform/facereader/TableView.h"

namespace OTL {

// The three tables themselves, FeatureVariations and FeatureTableSubstitution begin with these.
inline uint16_t MajorVersionOf(TableView table) { return table.u16(0); }
inline uint16_t MinorVersionOf(TableView table) { return table.u16(2); }

// What an offset of 16 bits leads to; with an offset of 0 that is the table itself.
inline TableView TableAt(TableView parent, size_t offsetField) {
  return parent.from(parent.u16(offsetField));
}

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
// Of all lookup types, but format 3 of context rules
struct SubtableField {
  static constexpr size_t kCoverageOffset = 2;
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

}  // namespace OTL
