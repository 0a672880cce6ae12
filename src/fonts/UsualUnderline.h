// Underlines as most fonts have them, for those that say nothing of theirs.
#pragma once

constexpr double kHeightOfDescents = 5.363699102829537;  // of a line, in descents
constexpr double kUnderlinePositionOfHeight = -0.08805546253922189;
constexpr double kUnderlineThicknessOfHeight = 0.044027731269610945;
