// The rule of a chained contexts substitution, GSUB lookup type 6, in format 3.
#pragma once

#include "conversion/ConversionLimits.h"
#include "faces/tables/ContextRules.h"

// Each set ascends. Ignored glyphs are left out: a rule with a set of nothing else never applies.
struct SubstFormat3 {
  GlyphSets backtrack;  // the nearest first
  GlyphSets input;
  GlyphSets lookahead;
  Array<OTL::SequenceLookupRecord> records;
};

// False for another format, a damaged subtable, and a rule without input.
bool ParseSubstFormat3(ConversionLimits& limits, TableView subtable, const GlyphList& ignored,
                       SubstFormat3& rule);
