// What a truncated line has in place of the text that went.
#pragma once

#include "layout/model/TLine.h"

struct RunSequence {
  TInlineVector<TPLRef<QLRun>, 4> runs;
  double width = 0;

  bool IsEmpty() const { return runs.empty(); }
  void Append(TPLRef<QLRun> run);
};

// With the attributes of the run that was there. Without any runs when the fonts have none.
RunSequence CreateEllipsis(const TRun& replaced);

// Makes the token stand for the characters, in text of the level. Its runs come and go in the order in which
// a reader sees them and that of the text.
void PutTokenInPlace(RunSequence& token, PLRange characters, uint8_t level);
