// The truncation token: the ellipsis or other line that takes the place of dropped text.
#pragma once

#include "text/TLine.h"

struct RunSequence {
  TInlineVector<TPLRef<QLRun>, 4> runs;
  double width = 0;

  bool IsEmpty() const { return runs.empty(); }
  void Append(TPLRef<QLRun> run);
};

// With the attributes of the run that was there. Without any runs when the fonts have none.
RunSequence CreateEllipsis(const TRun& replaced);

// Makes the token stand for the characters, at the bidi level. Its runs are in visual order.
void PutTokenInPlace(RunSequence& token, PLRange characters, uint8_t level);
