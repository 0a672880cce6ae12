// Frames: a path that is filled with lines of text. A framesetter (QLFramesetter.h) makes them.
//
// A frame never changes, and any thread may read it or draw it.
#pragma once

#include <quillet/QLLine.h>

using QLFrameRef = const struct QLFrame*;

// How the lines follow each other. With the last two they are vertical, and the whole text lies on its
// side unless it was laid out for that: make a typesetter with kQLTypesetterOptionVerticalLayout, and the
// framesetter of it (QLFramesetterCreateWithTypesetter).
enum QLFrameProgression : int32_t {
  kQLFrameProgressionTopToBottom = 0,
  kQLFrameProgressionRightToLeft = 1,
  kQLFrameProgressionLeftToRight = 2,
};

enum QLFramePathFillRule : int32_t {
  kQLFramePathFillEvenOdd = 0,
  kQLFramePathFillWindingNumber = 1,
};

extern "C" {
// --- What frame attributes can say

// Numbers.
extern PL_EXPORT const PLStringRef kQLFrameProgressionAttributeName;   // a QLFrameProgression
extern PL_EXPORT const PLStringRef kQLFramePathFillRuleAttributeName;  // a QLFramePathFillRule
extern PL_EXPORT const PLStringRef kQLFramePathWidthAttributeName;  // of the path's stroke, half of it inside
// What text flows around: an array of paths, or of dictionaries that have the path under the next key and
// may give it a fill rule and a width.
extern PL_EXPORT const PLStringRef kQLFrameClippingPathsAttributeName;
extern PL_EXPORT const PLStringRef kQLFramePathClippingPathAttributeName;  // a DRPath; also by itself
// A number. The line that reaches the limit is truncated at the end of its paragraph; other paragraphs
// follow. With 0, the last line that has room says that the text goes on. Rectangular frames only, as are the
// next two.
extern PL_EXPORT const PLStringRef kQLFrameMaximumNumberOfLinesAttributeName;
// Booleans: the last line's descent may hang below the frame (false by default); its leading may (true).
extern PL_EXPORT const PLStringRef kQLFrameHangingDescendersAttributeName;
extern PL_EXPORT const PLStringRef kQLFrameHangingLeadingAttributeName;
// A boolean, true by default: line metrics are rounded to whole points.
extern PL_EXPORT const PLStringRef kQLFrameIntegerLineMetricsAttributeName;
// A boolean, false by default: a rectangle is filled like any other path.
extern PL_EXPORT const PLStringRef kQLFrameForceNonRectPathAttributeName;

// --- What a frame holds

PL_EXPORT PLTypeID QLFrameGetTypeID();
PL_EXPORT PLRange QLFrameGetStringRange(QLFrameRef frame);         // what it was asked to hold
PL_EXPORT PLRange QLFrameGetVisibleStringRange(QLFrameRef frame);  // what it had room for
PL_EXPORT PLStringRef QLFrameCopyVisibleString(QLFrameRef frame);  // null without lines
PL_EXPORT DRPathRef QLFrameGetPath(QLFrameRef frame);
PL_EXPORT PLDictionaryRef QLFrameGetFrameAttributes(QLFrameRef frame);
PL_EXPORT PLArrayRef QLFrameGetLines(QLFrameRef frame);
// Where the baselines begin, from the lower left corner of the path's bounding box. A length of 0 reaches to
// the last line; a range that the frame does not have copies nothing.
PL_EXPORT void QLFrameGetLineOrigins(QLFrameRef frame, PLRange range, DRPoint* origins);

PL_EXPORT void QLFrameDraw(QLFrameRef frame, DRContextRef context);

// The stroke of a path, of this width, with gaps where the lines have glyphs.
PL_EXPORT DRPathRef QLCreatePathMaskedByLines(DRPathRef path, PLArrayRef lines, const DRPoint* origins,
                                              DRFloat width);
}
