// Framesetters: a text that is laid out once, and fills frames.
//
//   QLFramesetterRef framesetter = QLFramesetterCreateWithAttributedString(text);
//   DRPathRef column = DRPathCreateWithRect({{50, 50}, {300, 700}}, nullptr);
//   QLFrameRef frame = QLFramesetterCreateFrame(framesetter, {0, 0}, column, nullptr);
//   QLFrameDraw(frame, context);
//
// The next column begins where the visible range of this one ends. One thread at a time may use a
// framesetter.
#pragma once

#include <quillet/QLFrame.h>
#include <quillet/QLTypesetter.h>

using QLFramesetterRef = const struct QLFramesetter*;

extern "C" {
PL_EXPORT PLTypeID QLFramesetterGetTypeID();
PL_EXPORT QLFramesetterRef QLFramesetterCreateWithAttributedString(PLAttributedStringRef string);
PL_EXPORT QLFramesetterRef QLFramesetterCreateWithTypesetter(QLTypesetterRef typesetter);
PL_EXPORT QLFramesetterRef QLFramesetterCreateWithUniCharProvider(QLCharacterProvider provider,
                                                                  QLCharacterRelease release, void* refCon);
// Null for text from a provider.
PL_EXPORT QLTypesetterRef QLFramesetterGetTypesetter(QLFramesetterRef framesetter);

// Fills the path with the text of the range, as far as there is room: a path lower than its first line stays
// empty. A length of 0 means the rest of the text. The attributes are those of QLFrame.h, or null. Null for a
// range that the text does not have.
PL_EXPORT QLFrameRef QLFramesetterCreateFrame(QLFramesetterRef framesetter, PLRange range, DRPathRef path,
                                              PLDictionaryRef attributes);
// The size that the lines need in a rectangle of that size. A side of 0 has no limit. The range that fits
// goes to the last argument, which may be null.
PL_EXPORT DRSize QLFramesetterSuggestFrameSizeWithConstraints(QLFramesetterRef framesetter, PLRange range,
                                                              PLDictionaryRef attributes, DRSize constraints,
                                                              PLRange* fitRange);

// --- Where a path has room. Of the frame attributes, the fill rule and the width of the path count.

// The rectangles between two heights, from the left: dictionaries for DRRectMakeWithDictionary.
PL_EXPORT PLArrayRef QLFramesetterCreateDRRectArray(DRPathRef path, PLDictionaryRef attributes,
                                                    PLArrayRef clippingPaths, DRFloat y0, DRFloat y1);
// The same for vertical lines: between two places on the x axis, from the lowest.
PL_EXPORT PLArrayRef QLFramesetterCreateDRRectArrayVertical(DRPathRef path, PLDictionaryRef attributes,
                                                            PLArrayRef clippingPaths, DRFloat x0, DRFloat x1);
// The first place for a rectangle of that size, from y upward or downward in steps of a point. The position
// and y are those of its lower edge; false when it begins outside the path's bounds.
PL_EXPORT bool QLFramesetterFindRectPosition(DRPathRef path, PLDictionaryRef attributes,
                                             PLArrayRef clippingPaths, bool upward, DRFloat* position,
                                             DRFloat y, DRFloat height, DRFloat width);
}
