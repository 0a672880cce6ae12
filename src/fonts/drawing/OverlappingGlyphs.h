// Ranges of glyphs that are merged before antialiasing because they overlap, as in cursive scripts: by the
// 'MERG' table, if there is one.
#pragma once

#include "core/TInlineVector.h"
#include "fonts/TFont.h"
#include "platform/tracery/DRContext.h"

struct OverlapRange {
  PLRange glyphs;
  bool isMerged;  // else only shown together
};
using OverlapRanges = TInlineVector<OverlapRange, 30>;

// They cover all glyphs, in their order. The direction is below 0 for text that runs to the left.
OverlapRanges OverlappingGlyphs(const TBaseFont& face, const uint16_t* glyphs, PLIndex count, int direction);

// Calls show(range) for each of the ranges, with the context set up to merge its glyphs or not.
template <class Show>
void ShowOverlappingGlyphs(const TBaseFont& face, const uint16_t* glyphs, PLIndex count, int direction,
                           DRContext* context, const Show& show) {
  const bool mergesAnyway = DRContextGetShouldDrawBitmapRuns(context);
  for (const auto& [range, isMerged] : OverlappingGlyphs(face, glyphs, count, direction)) {
    DRContextSetShouldDrawBitmapRuns(context, isMerged || mergesAnyway);
    show(range);
  }
  DRContextSetShouldDrawBitmapRuns(context, mergesAnyway);
}
