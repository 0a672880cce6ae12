// Lines that are cut to a width, with an ellipsis or something else in place of what is missing.
#pragma once

#include "layout/model/TLine.h"

// The token stands where the line was cut; without one the handler makes it. Null when the line can't be cut.
TPLRef<QLLine> CreateTruncatedLine(const QLLine* line, double width, QLLineTruncationType type,
                                   const QLLine* token, const TLine::TokenHandler& handler);
