// Justification: fits lines to a width by word spacing, letter spacing, kashidas and stretched glyphs.
//
// Each glyph gets limits and a priority from an engine for its run. The gap is shared out within the limits,
// priority by priority, and then postcompensation fills what was added.
#pragma once

#include "positioning/justification/TPostcompEngine.h"
#include "text/Ranges.h"

struct TJustEngine {
  // Goes with QLLineJustificationOptions: a line whose letters alone can't fill it within their limits keeps
  // its width.
  static constexpr uint64_t kLimitsLetterSpacing = 0x4;

  // May change a line before these letters of it are moved apart. Whether it did.
  using LetterSpacingHook = bool (*)(TLine& line, PLRange glyphs);
  // The factor says how much of the gap to fill, from 0 to 1. Null when the line can't be made that narrow.
  static TPLRef<QLLine> CreateJustifiedLine(const TLine& line, double factor, double width, uint64_t options,
                                            LetterSpacingHook beforeLetterSpacing = nullptr);

  // Adds the amount for each cluster of runs that share a word, and that are replaced by tracked copies
  // (RunTracking.cpp).
  static void ApplyTrackingToRuns(TLine& line, const TCharStream& text, PLRange runs, double amount);

  // --- The steps of both

  struct Gap {
    PLRange glyphs;  // of the line: those that take it up
    double width;    // below 0 for shrinking
    Distribution distribution;
    uint64_t options = 0;  // of QLLineJustificationOptions
  };
  static void GenerateMaximaList(const TLine& line, const TCharStream& text, const Gap& gap,
                                 JustMaximaList& maxima, PostcompList& postcompensation);
  // Changes the advances, and answers by how much in all (GapDistribution.cpp).
  static double DistributeGap(TLine& line, const Gap& gap, JustMaximaList& maxima, JustDeltas& deltas);

  // A font may substitute glyphs for each other without end, so the last pass goes without postcompensation.
  static PLIndex LastPassFor(PLRange characters) { return 2 * characters.length; }
};

// Calls visit(index, part, glyphOffset) for each run that has some of the line's glyphs. The part counts from
// the run's first glyph.
template <class Visit>
void ForEachRunWithGlyphs(const TLine& line, PLRange glyphs, const Visit& visit) {
  PLIndex offset = 0;
  for (PLIndex index = 0; index < line.RunCount() && offset < glyphs.end(); ++index) {
    const PLIndex count = line.RunAt(index).GlyphCount();
    const PLRange part = PLRangeIntersection({glyphs.location - offset, glyphs.length}, {0, count});
    if (part.length > 0) visit(index, part, offset);
    offset += count;
  }
}
