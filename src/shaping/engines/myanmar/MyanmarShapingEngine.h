// The Myanmar engine: reorders kinzi, medial RA and pre-base vowels, and applies the basic features ('rphf',
// 'pref', 'blwf', 'pstf').
// https://learn.microsoft.com/typography/script-development/myanmar
#pragma once

#include "core/TCharStream.h"
#include "shaping/engines/GlyphClusters.h"
#include "shaping/engines/myanmar/MyanmarClusters.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"

// Made for one pass over a view in which each glyph stands for one character. For fonts that say by the tag
// 'mym2' that they expect this order.
class MyanmarShapingEngine {
 public:
  MyanmarShapingEngine(const TCharStream& text, TRunGlue& glyphs)
      : fText(text), fGlyphs(glyphs), fInTextOrder(glyphs) {}

  // Empties the plan. Text that runs from right to left stays as it is.
  bool ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan);

 private:
  using Cluster = GlyphCluster<MyanmarCluster::Kind>;

  void AnalyzeCharacters();
  void ApplyBasicFeatures(const OTL::GSUB& gsub, SyncState& sync);
  void ApplyForms(const OTL::GSUB& gsub, SyncState& sync);
  bool ReorderClusters();
  bool InsertDottedCircle(PLIndex at);
  bool ReorderMarks(PLIndex base, PLIndex firstMark, PLIndex end);
  bool MoveAnusvaraBeforeVowelBelow(PLIndex start, PLIndex end);
  uint32_t ClassOf(PLIndex index) const { return fInTextOrder.ClassWordOf(index); }

  const TCharStream& fText;
  TRunGlue& fGlyphs;
  const GlyphsInTextOrder fInTextOrder;
  GlyphClusters<MyanmarCluster::Kind> fClusters;
};
