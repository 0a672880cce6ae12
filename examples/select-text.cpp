// What an editor does when the mouse is dragged over a line of mixed direction.
#include <algorithm>

#include "Shorthand.h"

int main(int argc, char** argv) {
  const auto font = PLAdopt(QLFontCreateWithName(String("NotoSans-Regular"), 28, nullptr));
  const auto line = PLAdopt(QLLineCreateWithAttributedString(Text("Say שלום עולם to the office", font)));

  // Points are relative to the line's origin on the baseline.
  const PLIndex anchor = QLLineGetStringIndexForPosition(line, {18, 0});
  const PLIndex caret = QLLineGetStringIndexForPosition(line, {140, 0});
  const PLRange selection{std::min(anchor, caret), std::abs(caret - anchor)};

  const auto context = PLAdopt(DRBitmapContextCreate(390, 64));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, {{0, 0}, {390, 64}});
  DRContextTranslateCTM(context, 16, 22);
  // One range of the text may be several pieces on the screen.
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(0.75, 0.85, 1, 1)));
  DRContextFillPath(context, PLAdopt(QLLineCopyHighlightPathForStringRange(line, selection)));
  QLLineDraw(line, context);
  DRContextStrokePath(context, PLAdopt(QLLineCopyCaretPathForStringIndex(line, caret)));
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), argc > 1 ? argv[1] : "selection.png")
             ? 0
             : 1;
}
