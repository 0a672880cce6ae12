// Lines of text whose glyphs shaping has reordered, cut from their paragraph without being shaped again.
#pragma once

class TCharStream;
class TLine;
class TRun;

// For a part of a run of the paragraph that is broken and still has all glyphs of that run. Narrows it to its
// own glyphs where shaping its characters alone would give the same; else it stays, and the answer is false.
bool CutReorderedRun(const TLine& paragraph, const TCharStream& text, TRun& part);
