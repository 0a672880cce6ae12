// Writes a ligature subtable, 'morx' type 2.
#pragma once

#include "conversion/LigatureTree.h"
#include "conversion/MorxSubtableBuilder.h"

class MorxLigatureSubtableBuilder : public MorxStateTableSubtableBuilder<MorxStateEntryOne> {
 public:
  // A glyph of each context set must come before a ligature. False when the font lacks one of the glyphs, or
  // the 16 bits of states, entries and actions don't suffice.
  bool FromLigInputs(ConversionLimits& limits, MorxSubtableOptions options, const GlyphSets& context,
                     std::span<const LigInput> inputs, const GlyphList& ignored,
                     LigatureOverlap overlap = LigatureOverlap::All);
  TPLRef<PLData> CreateSubtableData() const {
    return CreateStateTableData({fActions, fComponents, fLigatures});
  }

 private:
  using TriggerMap = std::map<uint16_t, uint16_t>;  // from last components to their ligatures

  bool AddClasses(ClassTableBuilder& classes, const GlyphSets& context, std::span<const LigInput> inputs);
  void AddContextStates(const ClassTableBuilder& classes, const GlyphSets& context,
                        const std::vector<StateInfo>& tree);
  bool AddTreeState(const ClassTableBuilder& classes, const StateInfo& state, ConversionLimits& limits);
  uint16_t AddActions(GlyphSequence completed, const TriggerMap& triggers);
  void AddAction(uint16_t glyph, uint32_t flags);

  uint16_t fFirstTreeState = kFirstState;
  TableBytes fActions, fComponents, fLigatures;
};
