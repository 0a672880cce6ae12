// Writes a ligature subtable, 'morx' type 2.
#pragma once

#include "conversion/LigatureTree.h"
#include "conversion/MorxSubtableBuilder.h"

// The glyphs that must come before a ligature, in the order of reading.
struct LigatureContext {
  GlyphSets before = {};
  bool isAgainstText = false;  // then a ligature's last component, and not itself, comes before the next one
};

class MorxLigatureSubtableBuilder : public MorxStateTableSubtableBuilder<MorxStateEntryOne> {
 public:
  // False when the font lacks one of the glyphs, when matches may overlap in a way that the machine can't
  // follow, or when the 16 bits of states, entries and actions don't suffice.
  bool FromLigInputs(ConversionLimits& limits, MorxSubtableOptions options, const LigatureContext& context,
                     std::span<const LigInput> inputs, const GlyphList& ignored);
  TPLRef<PLData> CreateSubtableData() const {
    return CreateStateTableData({fActions, fComponents, fLigatures});
  }

 private:
  using TriggerMap = std::map<uint16_t, uint16_t>;  // from last components to their ligatures

  bool AddClasses(ClassTableBuilder& classes, const GlyphSets& context, std::span<const LigInput> inputs);
  void AddContextStates(const ClassTableBuilder& classes, const GlyphSets& context,
                        const std::vector<StateInfo>& tree);
  bool AddTreeState(const ClassTableBuilder& classes, const LigatureContext& context, const StateInfo& state,
                    ConversionLimits& limits);
  uint16_t AddActions(GlyphSequence completed, const TriggerMap& triggers);
  void AddAction(uint16_t glyph, uint32_t flags);

  uint16_t fFirstTreeState = kFirstState;
  TableBytes fActions, fComponents, fLigatures;
};
