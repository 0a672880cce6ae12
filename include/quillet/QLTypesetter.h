// Typesetters: a text that is laid out once, from which lines are cut.
//
//   QLTypesetterRef typesetter = QLTypesetterCreateWithAttributedString(text);
//   for (PLIndex start = 0; start < length;) {
//     PLIndex count = QLTypesetterSuggestLineBreak(typesetter, start, width);
//     QLLineRef line = QLTypesetterCreateLine(typesetter, {start, count});
//     ...
//     start += count;
//   }
//
// One thread at a time may use a typesetter.
#pragma once

#include <quillet/QLLine.h>

#include <functional>

using QLTypesetterRef = const struct __QLTypesetter*;

// Called once for a typesetter, with the range of its text. Returns a bidi level for each UTF-16 unit, which
// are copied, or null when all are 0. It may also set the base direction, as a QLWritingDirection.
using QLBidiLevelsHandler = std::function<const uint8_t*(PLIndex start, PLIndex length, int8_t* direction)>;

// Asked when a line begins or ends inside a run where it is unsafe to break. Returns a run, or an
// array of runs, for the characters of the run, which the library releases; null to leave the run as it is.
using QLRunReplacementCallback = PLTypeRef (*)(QLRunRef run, PLStringRef string, void* refCon);

extern "C" {
PL_EXPORT PLTypeID QLTypesetterGetTypeID();

PL_EXPORT QLTypesetterRef QLTypesetterCreateWithAttributedString(PLAttributedStringRef string);
PL_EXPORT QLTypesetterRef QLTypesetterCreateWithUniCharProvider(QLCharacterProvider provider,
                                                                QLCharacterRelease release, void* refCon);
// Over runs that a client made itself, in the order of the text.
PL_EXPORT QLTypesetterRef QLTypesetterCreateWithRunArray(PLArrayRef runs, PLStringRef string,
                                                         QLRunReplacementCallback callback, void* refCon);

// --- With options, which may be null. Text beyond the length limit gives no typesetter then.

PL_EXPORT QLTypesetterRef QLTypesetterCreateWithAttributedStringAndOptions(PLAttributedStringRef string,
                                                                           PLDictionaryRef options);
PL_EXPORT QLTypesetterRef QLTypesetterCreateWithUniCharProviderAndOptions(QLCharacterProvider provider,
                                                                          QLCharacterRelease release,
                                                                          void* refCon,
                                                                          PLDictionaryRef options);
PL_EXPORT QLTypesetterRef QLTypesetterCreateWithRunArrayAndOptions(PLArrayRef runs, PLStringRef string,
                                                                   QLRunReplacementCallback callback,
                                                                   void* refCon, PLDictionaryRef options);

// A boolean: ideographs and kana stand upright, for vertical lines. Frames turn their lines so with
// kQLFrameProgressionRightToLeft or kQLFrameProgressionLeftToRight.
extern PL_EXPORT const PLStringRef kQLTypesetterOptionVerticalLayout;
// There is a limit of 10,240 units when the environment has "QLDisallowUnboundedLayout". True lifts it.
extern PL_EXPORT const PLStringRef kQLTypesetterOptionAllowUnboundedLayout;
extern PL_EXPORT const PLStringRef kQLTypesetterOptionBidiLevelsProvider;     // of QLBidiLevelsProviderCreate
extern PL_EXPORT const PLStringRef kQLTypesetterOptionDisableBidiProcessing;  // true: all text left to right
// A number: the bidi level of all the text.
extern PL_EXPORT const PLStringRef kQLTypesetterOptionForcedEmbeddingLevel;

PL_EXPORT PLTypeRef QLBidiLevelsProviderCreate(const QLBidiLevelsHandler& handler);

// Whether all characters of a text stand upright in vertical lines, as ideographs and emoji do.
// With a count above 0, the text may not have more characters than that.
PL_EXPORT bool QLStringIsSuitableForVerticalLayout(PLStringRef string, PLIndex maxCount);

// --- Where to end a line. Each function answers how many characters, from the start on, fit into the width:
// at least one, and 0 at the end of the text. QLSettings.h says by how much a line may be wider. With an
// offset, the line does not begin at the margin.

// At a line break opportunity (UAX #14). Whitespace before it belongs to the line, and needs no room.
PL_EXPORT PLIndex QLTypesetterSuggestLineBreak(QLTypesetterRef typesetter, PLIndex start, double width);
PL_EXPORT PLIndex QLTypesetterSuggestLineBreakWithOffset(QLTypesetterRef typesetter, PLIndex start,
                                                         double width, double offset);
// After any letter with its marks, or conjunct of letters.
PL_EXPORT PLIndex QLTypesetterSuggestClusterBreak(QLTypesetterRef typesetter, PLIndex start, double width);
PL_EXPORT PLIndex QLTypesetterSuggestClusterBreakWithOffset(QLTypesetterRef typesetter, PLIndex start,
                                                            double width, double offset);

// --- Lines. A length of 0 means the rest of the text; what lies beyond the text is cut off.

PL_EXPORT QLLineRef QLTypesetterCreateLine(QLTypesetterRef typesetter, PLRange range);
// For a line that does not begin at the margin: tabs are measured from there.
PL_EXPORT QLLineRef QLTypesetterCreateLineWithOffset(QLTypesetterRef typesetter, PLRange range,
                                                     double offset);
}
