// The last steps of a line on its way into a frame: it is truncated, measured, aligned or justified, and
// given its origin.
#pragma once

#include "frames/TFrame.h"

class TTypesetter;

// Where a line may go.
struct LineSlot {
  DRPoint position;  // along the lines, and across them
  double width;
  bool isHorizontal;
};

struct LineInParagraph {
  TPLRef<QLLine> line;
  const TAttributes* attributes;  // at the line's start; may be null
  QLLineBreakMode mode;
  bool endsParagraph;

  bool IsRightToLeft() const { return line->object.Has(TLine::kLineRightToLeftParagraph); }
};

// Cuts a line that is to be truncated. That comes before it is measured: what is left out must not make it
// higher. No line is left when not even the ellipsis has room.
void Truncate(LineInParagraph& line, double width);
// False when the line would be nowhere.
bool AppendLine(LineInParagraph line, const LineSlot& slot, PlacedLines& lines);

QLLineBreakMode GetLineBreakMode(const TAttributes* attributes);
double GetHeadIndent(const TAttributes* attributes, bool atParagraphStart);
double GetTailIndent(const TAttributes* attributes);
bool ParagraphEndsWith(const TLine& line);
bool ParagraphStartsAt(const TCharStream& text, PLIndex index);

// Lines that clip or truncate are as long as their paragraph at first.
inline bool WrapsLines(QLLineBreakMode mode) { return mode <= QLLineBreakMode::CharWrapping; }
inline bool TruncatesLines(QLLineBreakMode mode) { return mode >= QLLineBreakMode::TruncatingHead; }

// How many characters the next line takes. An offset moves its tabs.
Break SuggestBreak(const TTypesetter& typesetter, QLLineBreakMode mode, PLIndex start, double width,
                   double offset, const BreakAcceptance& accepts = {});
TPLRef<QLLine> CreateFilledLine(const TTypesetter& typesetter, PLRange range, double width, double offset);
