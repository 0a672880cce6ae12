// The bidi embedding levels of attributed text (UAX #9).
#pragma once

#include "platform/plinth/PLAttributedString.h"

// A level for each unit of a range, which is one or more whole paragraphs. The direction is that of the
// paragraphs: 0 from left to right, 1 from right to left, -1 for what their characters say. In the latter
// case the directions hold what is right for each unit if its paragraph says nothing, and then what was
// found. The attribute "KXWritingDirection" embeds text: a number or an array of them, 0 and 1 as above, from
// the outside in.
void PLAttributedStringGetBidiLevelsAndResolvedDirections(const PLAttributedString* string, PLRange range,
                                                          int8_t direction, uint8_t* levels,
                                                          int8_t* directions);
