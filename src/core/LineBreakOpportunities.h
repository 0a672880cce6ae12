// Line break opportunities (UAX #14) in a stream, from ICU. Exceptions to them are in
// TCharStreamLineBreaks.cpp.
#pragma once

#include <optional>

#include "core/TCharStream.h"

// The last opportunity before the index, both counted from the text's start: 0 when there is none.
// Nothing when ICU cannot tell. Null stands for the user's locale.
std::optional<PLIndex> PrecedingLineBreak(const TCharStream& stream, UText* text, PLIndex index,
                                          const PLString* locale);
// Whether a line may end at the index of a text that stands alone.
bool IsLineBreak(std::u16string_view text, PLIndex index);
bool HasLineBreakInside(const TCharStream& stream, PLRange range);

// Behind the default-ignorable characters from the index on, which need no room.
PLIndex PassInvisible(const TCharStream& stream, PLIndex index);
// Behind the first cluster that shows, and the invisible characters after it. No line holds less.
PLIndex EndOfFirstLetter(const TCharStream& stream, PLIndex start);
