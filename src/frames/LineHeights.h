// The height of a line in a frame: from its fonts' metrics, and its paragraph style's line height and
// spacing.
#pragma once

#include "text/TLine.h"

struct LineHeights {
  double ascent = 0;
  double descent = 0;
  double leading = 0;      // below the descent
  double spaceBefore = 0;  // of the paragraph
  double spaceAfter = 0;
  double fitDescent = 0;  // the part of the descent that must lie in the frame
};

// The height of the letters themselves, in the fonts that the text asks for. Lines of a fixed height have
// their baselines by it, or ruby, raised text and fallback fonts would move them.
struct LetterHeights {
  double ascent = 0;
  double descent = 0;
};

struct LinePlace {
  bool isFirstLine = false;  // of the frame
  bool startsParagraph = false;
  bool endsParagraph = false;
  bool integerMetrics = false;
  bool isForward = false;  // the next line is on the side of the ascent: a column from the left
};

// The line may get another ascent and descent, as the style of its paragraph has it.
LineHeights GetLineMetrics(TLine& line, const LinePlace& place);
// Of a line that does not exist yet, from the start on, when it holds the character.
LineHeights GetCharMetricsForLine(const TLine& text, PLIndex start, PLIndex character, LinePlace place);
void ApplyParagraphStyleSettings(const TAttributes* attributes, const LinePlace& place,
                                 const LetterHeights& letters, LineHeights& heights, TLine* line);
