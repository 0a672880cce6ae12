// The ligatures that go into a ligature subtable, and how they are read from GSUB lookup type 4.
#pragma once

#include "conversion/ConversionLimits.h"
#include "core/TInlineVector.h"

using LigComponents = TInlineVector<uint16_t, 3>;

struct LigInput {
  LigComponents components;  // in the order in which the subtable meets them
  uint16_t ligature = 0;

  bool operator<(const LigInput& other) const;  // longer ones first
};
using LigInputs = std::vector<LigInput>;

// To order stretches of components, such as the prefixes of ligatures.
using GlyphSequence = std::span<const uint16_t>;
struct GlyphSequenceLess {
  bool operator()(GlyphSequence a, GlyphSequence b) const {
    return std::ranges::lexicographical_compare(a, b);
  }
};

// Sorted, without those that have an ignored component. False for a damaged subtable and for components that
// the font does not have.
bool LigInputsForLigatureSubst(ConversionLimits& limits, TableView subtable, const GlyphList& ignored,
                               LigInputs& inputs);

// A machine can't wait to see whether a longer ligature follows. So a ligature that a longer one begins with
// starts a new run, which becomes a later subtable. The inputs are sorted.
std::vector<std::span<const LigInput>> SplitIntoLigatureRuns(std::span<const LigInput> inputs);
