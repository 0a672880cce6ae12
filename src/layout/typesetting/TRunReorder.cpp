/*
 * Puts a line's runs into visual order once they have their levels. The paragraph direction comes
 * from the first run or else the provider, and sets the level of trailing whitespace; then
 * sequences of runs are reversed level by level. A line already in visual order skips only the
 * reversal.
 */
#include "layout/typesetting/TRunReorder.h"

#include <algorithm>

namespace {

// Needs a line with at least one run, which its caller checks.
QLWritingDirection ParagraphDirectionOf(const TLine& line, TBidiLevelsProvider& levels) {
  const TAttributes& attributes = line.RunAt(0).attributes;
  if (attributes.HasRare(TAttributes::kRightToLeftBase)) return QLWritingDirection::RightToLeft;
  const auto& style = attributes.paragraphStyle;
  const QLWritingDirection ofStyle = style ? style->GetBaseWritingDirection() : QLWritingDirection::Natural;
  return ofStyle != QLWritingDirection::Natural
             ? ofStyle
             : levels.GetDefaultParagraphDirection(line.StringRange().location);
}

}  // namespace

void TRunReorder::ReorderRuns(TBidiLevelsProvider& levels, TLine& line) {
  if (line.RunCount() > 0)
    ReorderRuns(line, ParagraphDirectionOf(line, levels) == QLWritingDirection::RightToLeft);
}

void TRunReorder::ReorderRuns(TLine& line, bool isRightToLeft) {
  line.SetTrailingWhitespaceLevel(isRightToLeft ? 1 : 0);
  if (!line.Has(TLine::kLineVisualOrder)) ReorderRuns(line);
  if (isRightToLeft) line.SetFlag(TLine::kLineRightToLeftParagraph);
}

// UAX #9, L2: from the highest level to the lowest odd one, each sequence of runs at that level or above is
// reversed.
void TRunReorder::ReorderRuns(TLine& line) {
  // With no odd level, lowestOdd stays at 63, above the highest level, and nothing is reversed.
  int highest = 0, lowestOdd = 63;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const int level = line.RunAt(i).storageRange.Level();
    highest = std::max(highest, level);
    if (level & 1) lowestOdd = std::min(lowestOdd, level);
  }
  // Runs A B C D at levels 0 1 2 1: level 2 reverses C alone, level 1 reverses B C D, which gives
  // A D C B.
  for (int level = highest; level >= lowestOdd; --level) {
    for (PLRange runs = FindRunRange(line, level, {}); runs.location < line.RunCount();
         runs = FindRunRange(line, level, runs))
      line.ReverseRuns(runs);
  }
}

PLRange TRunReorder::FindRunRange(const TLine& line, int level, PLRange previous) {
  const auto isAtLevel = [&](PLIndex run) { return line.RunAt(run).storageRange.Level() >= level; };
  // The search resumes behind the previous range; an empty one starts at 0. When nothing is left,
  // the location equals the run count, which ends the caller's loop.
  PLIndex start = previous.end();
  while (start < line.RunCount() && !isAtLevel(start)) ++start;
  PLIndex end = start;
  while (end < line.RunCount() && isAtLevel(end)) ++end;
  return {start, end - start};
}
