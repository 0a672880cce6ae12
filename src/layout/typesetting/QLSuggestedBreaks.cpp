// The public functions that suggest line and cluster breaks.
#include <quillet/QLTypesetter.h>

#include "layout/typesetting/TTypesetter.h"

PLIndex QLTypesetterSuggestLineBreak(QLTypesetterRef typesetter, PLIndex start, double width) {
  return QLTypesetterSuggestLineBreakWithOffset(typesetter, start, width, 0);
}
PLIndex QLTypesetterSuggestLineBreakWithOffset(QLTypesetterRef typesetter, PLIndex start, double width,
                                               double offset) {
  // Only the count is handed out; the flags and width of the break are dropped.
  return typesetter && start >= 0 ? typesetter->object.SuggestLineBreak(start, width, offset).count : 0;
}

PLIndex QLTypesetterSuggestClusterBreak(QLTypesetterRef typesetter, PLIndex start, double width) {
  return QLTypesetterSuggestClusterBreakWithOffset(typesetter, start, width, 0);
}
PLIndex QLTypesetterSuggestClusterBreakWithOffset(QLTypesetterRef typesetter, PLIndex start, double width,
                                                  double offset) {
  return typesetter && start >= 0 ? typesetter->object.SuggestClusterBreak(start, width, offset).count : 0;
}

PLIndex QLLineSuggestLineBreakWithOffset(QLLineRef line, PLIndex start, double width, double offset) {
  return QLLineSuggestLineBreakWithTabOverflow(line, start, width, offset, nullptr);
}
PLIndex QLLineSuggestLineBreakWithTabOverflow(QLLineRef line, PLIndex start, double width, double offset,
                                              PLIndex* tab) {
  // Set before the checks, so that a caller who passes a tab reads -1 rather than an old value
  // even where the line is null or start is negative.
  if (tab) *tab = -1;
  if (!line || start < 0) return 0;
  // No acceptance callback goes along here, so the answer is at least 1 while text is left, and a
  // caller that adds it to start reaches the end, where it gets 0.
  return TTypesetter::SuggestLineBreak(line->object, start, width, offset, tab).count;
}

PLIndex QLLineSuggestClusterBreakWithOffset(QLLineRef line, PLIndex start, double width, double offset) {
  return QLLineSuggestClusterBreakWithTabOverflow(line, start, width, offset, nullptr);
}
PLIndex QLLineSuggestClusterBreakWithTabOverflow(QLLineRef line, PLIndex start, double width, double offset,
                                                 PLIndex* tab) {
  if (tab) *tab = -1;
  if (!line || start < 0) return 0;
  // With a width of 0 the first search is skipped, yet the count still covers the first grapheme
  // cluster, however wide.
  return TTypesetter::SuggestClusterBreak(line->object, start, width, offset, tab).count;
}
