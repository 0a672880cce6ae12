// The ligatures that go into a ligature subtable, and how they are read from GSUB lookup type 4.
#pragma once

#include "conversion/ConversionLimits.h"
#include "core/TInlineVector.h"

using LigComponents = TInlineVector<uint16_t, 3>;

struct LigInput {
  LigComponents components;  // in the order in which the subtable meets them
  uint16_t ligature = 0;
};
using LigInputs = std::vector<LigInput>;

// To order stretches of components, such as the prefixes of ligatures.
using GlyphSequence = std::span<const uint16_t>;
struct GlyphSequenceLess {
  bool operator()(GlyphSequence a, GlyphSequence b) const {
    return std::ranges::lexicographical_compare(a, b);
  }
};

// Without those that never form: an ignored component keeps them from it, and so does a shorter ligature that
// comes first. False for a damaged subtable, for components that the font does not have, and for ligatures of
// one component.
bool LigInputsForLigatureSubst(ConversionLimits& limits, TableView subtable, const GlyphList& ignored,
                               LigInputs& inputs);
