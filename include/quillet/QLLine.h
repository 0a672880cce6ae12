// Lines: text as glyphs in their places, ready to be measured and drawn.
//
// A line never changes, and any thread may read it. For a text of several lines, make a typesetter and cut
// the lines from it: it lays the text out only once.
#pragma once

#include <quillet/QLRun.h>

using QLLineRef = const struct __QLLine*;

// Text that a client keeps in chunks of its own. The provider is asked for the characters from the index on
// until it answers null; it says how many there are and what attributes they have. The library gives each
// chunk back when it is done with it.
using QLCharacterProvider = const char16_t* (*)(PLIndex index, PLIndex* count, PLDictionaryRef* attributes,
                                                void* refCon);
using QLCharacterRelease = void (*)(const char16_t* characters, void* refCon);  // may be null

extern "C" {
PL_EXPORT QLLineRef QLLineCreateWithAttributedString(PLAttributedStringRef string);
PL_EXPORT QLLineRef QLLineCreateWithString(PLStringRef string, PLDictionaryRef attributes);
PL_EXPORT QLLineRef QLLineCreateWithUniCharProvider(QLCharacterProvider provider, QLCharacterRelease release,
                                                    void* refCon);

// --- Where to end a line that is cut from another one, as for typesetters (QLTypesetter.h)

PL_EXPORT PLIndex QLLineSuggestLineBreakWithOffset(QLLineRef line, PLIndex start, double width,
                                                   double offset);
PL_EXPORT PLIndex QLLineSuggestClusterBreakWithOffset(QLLineRef line, PLIndex start, double width,
                                                      double offset);
// A tab for which no tab stop is left ends the line before it. The index of that tab goes to `tab`, or -1.
PL_EXPORT PLIndex QLLineSuggestLineBreakWithTabOverflow(QLLineRef line, PLIndex start, double width,
                                                        double offset, PLIndex* tab);
PL_EXPORT PLIndex QLLineSuggestClusterBreakWithTabOverflow(QLLineRef line, PLIndex start, double width,
                                                           double offset, PLIndex* tab);
}
