// The glyphs of a line as the engines see them that shape and position text: one sequence over all its runs.
#pragma once

class TLine;

// Not built yet: the glyphs. It goes stale when the runs of the line are replaced or change places, and is
// then made anew.
class TRunGlue {
 public:
  explicit TRunGlue(TLine& line) : fLine(&line) {}

  TLine& Line() const { return *fLine; }

 private:
  TLine* fLine;
};
