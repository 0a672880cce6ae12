// Writes an insertion subtable, 'morx' type 5, for a multiple substitution, GSUB lookup type 2.
#pragma once

#include "conversion/MorxSubtableBuilder.h"

// A sequence as it stands on the line: all but its last glyph are inserted, and that one replaces the glyph.
struct InsertionInput {
  uint16_t glyph;
  TInlineVector<uint16_t, 3> inserted;
  uint16_t replacement;
};
using InsertionInputs = std::vector<InsertionInput>;

// The sequences of right-to-left lookups are reversed. False for a damaged subtable.
bool InsertionInputsForMultipleSubst(ConversionLimits& limits, TableView subtable, bool reverse,
                                     InsertionInputs& inputs);

class MorxInsertionSubtableBuilder : public MorxStateTableSubtableBuilder<MorxStateEntryTwo> {
 public:
  // False when a sequence is too long for an entry, or the replacements that follow would spoil it.
  bool FromInsertionInputs(ConversionLimits& limits, MorxSubtableOptions options,
                           const InsertionInputs& inputs);
  TPLRef<PLData> CreateSubtableData() const { return CreateStateTableData({fInsertedGlyphs}); }

 private:
  TableBytes fInsertedGlyphs;
};
