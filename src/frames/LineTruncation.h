// Line truncation: lines cut to a width, with an ellipsis or another truncation token.
#pragma once

#include "text/TLine.h"

// The token stands where the line was cut; without one the handler makes it, and without that it is an
// ellipsis. Null when the line can't be cut.
TPLRef<QLLine> CreateTruncatedLine(const QLLine* line, double width, QLLineTruncationType type,
                                   const QLLine* token, const TLine::TokenHandler& handler);

// What fits of the line up to the range, which reaches to its end, and an ellipsis.
TPLRef<QLLine> CreateLineWithEllipsis(const QLLine* line, PLRange range, double width);
