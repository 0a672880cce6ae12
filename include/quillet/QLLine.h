// Lines: text as glyphs in their places, ready to be measured and drawn.
//
// A line never changes, and any thread may read it. For a text of several lines, make a typesetter and cut
// the lines from it: it lays the text out only once.
#pragma once

#include <quillet/QLRun.h>

#include <functional>

using QLLineRef = const struct __QLLine*;

// Text that a client keeps in chunks of its own. The provider is asked for the characters from the index on
// until it answers null; it says how many there are and what attributes they have. The library gives each
// chunk back when it is done with it.
using QLCharacterProvider = const char16_t* (*)(PLIndex index, PLIndex* count, PLDictionaryRef* attributes,
                                                void* refCon);
using QLCharacterRelease = void (*)(const char16_t* characters, void* refCon);  // may be null

// What counts for the bounds of a line. Baseline offsets count only for the ink.
enum QLLineBoundsOptions : uint64_t {
  kQLLineBoundsNoLeading = 0x01,           // no gap below the line
  kQLLineBoundsNoShifts = 0x02,            // no room for glyphs that kerning moves up or down
  kQLLineBoundsHangingPunctuation = 0x04,  // quotes, hyphens and full stops at the ends are left out
  kQLLineBoundsGlyphInk = 0x08,            // the ink in place of the room that glyphs take
  kQLLineBoundsOpticalEdges = 0x10,        // what the font lets hang over margins is left out
  kQLLineBoundsLanguageHeights = 0x20,     // with the room that letters of tall scripts need
  kQLLineBoundsParagraphOptions = 0x40,    // what hangs is left to the style of the paragraph
  kQLLineBoundsNoTrailingWhitespace = 0x80,
};

enum class QLLineTruncationType : uint32_t { Start = 0, End = 1, Middle = 2 };  // what goes
// Makes what stands for the characters that go, which have the attributes at first. It may take in more of
// them by changing the range. The library releases the run, and may ask more than once; without a run nothing
// stands for them.
using QLLineTruncationTokenHandler =
    std::function<QLRunRef(QLLineRef line, PLRange* range, PLDictionaryRef attributes)>;
using QLLineTruncationTokenCallback = QLRunRef (*)(QLLineRef line, PLIndex location, PLIndex length,
                                                   PLDictionaryRef attributes, void* refCon);

enum QLLineJustificationOptions : uint64_t {
  // No glyph shrinks by more than the font's tightest track, or else by more than 3 % of its size.
  kQLLineJustificationLimitsCompression = 0x1,
  kQLLineJustificationAllowsOverflow = 0x2,  // a line that stays too wide is handed out all the same
};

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

// --- Lines made of others, which stay as they are

// Runs in the order of their text. The new line has copies of those that belong to another one.
PL_EXPORT QLLineRef QLLineCreateWithRunArray(PLArrayRef runs);
// A part of a line. A length of 0 reaches to the line's end. Null when the line has no such part. With an
// offset, the new line does not begin at the margin.
PL_EXPORT QLLineRef QLLineCreateFromLineWithOffset(QLLineRef line, PLIndex location, PLIndex length,
                                                   double offset);
// The same with a hyphen at its end. Suggested breaks leave no room for it, not even behind a soft hyphen:
// where the line gets too wide, ask again with less width.
PL_EXPORT QLLineRef QLLineCreateHyphenatedLineWithOffset(QLLineRef line, PLIndex location, PLIndex length,
                                                         PLStringRef hyphen, double offset);
// As wide as asked for with a factor of 1, the width it has with 0. Whitespace at its end loses its width,
// and what stands before its last tab stays as it is. A line in which nothing stretches, such as a single
// ideograph, keeps its width; in a frame also a word whose letters would move too far apart. Where letters
// have to move apart, so do those of ligatures that the text does not ask for. Options are bits of
// QLLineJustificationOptions; without kQLLineJustificationAllowsOverflow the result is null when the line
// can't be made that narrow.
PL_EXPORT QLLineRef QLLineCreateJustifiedLine(QLLineRef line, double factor, double width);
PL_EXPORT QLLineRef QLLineCreateJustifiedLineWithOptions(QLLineRef line, uint64_t options, double factor,
                                                         double width);
// Whether the text is one line of Arabic that kashidas can make longer. Never for users who prefer Urdu.
PL_EXPORT bool QLStringIsSuitableForArabicJustification(PLStringRef string);

// At most as wide as asked for, with a token for what had to go; the line itself when it fits. Null when not
// even the token does.
PL_EXPORT QLLineRef QLLineCreateTruncatedLine(QLLineRef line, double width, QLLineTruncationType type,
                                              QLLineRef token);  // null: none
// Without a function, the token is an ellipsis.
PL_EXPORT QLLineRef QLLineCreateTruncatedLineWithTokenHandler(QLLineRef line, double width,
                                                              QLLineTruncationType type,
                                                              const QLLineTruncationTokenHandler& handler);
PL_EXPORT QLLineRef QLLineCreateTruncatedLineWithTokenCallback(QLLineRef line, double width,
                                                               QLLineTruncationType type,
                                                               QLLineTruncationTokenCallback callback,
                                                               void* refCon);

// Asked for attributes that the text is to have from the index on, and to set the range that they hold for;
// else that is one character. A value of kPLNull removes the attribute; null changes nothing.
using QLAttributeOverrides = std::function<PLDictionaryRef(PLIndex index, PLRange* range)>;
// The line as it would be with other attributes; the line itself when nothing changes.
PL_EXPORT QLLineRef QLLineCreateCopyWithAttributeOverrides(QLLineRef line,
                                                           const QLAttributeOverrides& overrides);

// --- Drawing, with underlines and all else that the text has, from the text position of the context on. Set
// that before each line. Most lines move it to their end; those that are vertical, stretched, in a font with
// a matrix or drawn with overrides leave it where it was.

PL_EXPORT void QLLineDraw(QLLineRef line, DRContextRef context);
// The overrides may change colours, strokes, shadows, underlines and strikethroughs. Underlines with a colour
// of their own keep it under another text colour, and platters always keep theirs: draw a copy with
// overrides.
PL_EXPORT void QLLineDrawWithAttributeOverrides(QLLineRef line, DRContextRef context,
                                                const QLAttributeOverrides& overrides);
// For a text that is drawn only once.
PL_EXPORT void QLLineDrawAttributedString(PLAttributedStringRef string, DRContextRef context);
PL_EXPORT void QLLineDrawCharsWithUnicodeProvider(QLCharacterProvider provider, DRContextRef context,
                                                  void* refCon);

// --- What a line consists of

PL_EXPORT PLTypeID QLLineGetTypeID();
PL_EXPORT PLRange QLLineGetStringRange(QLLineRef line);
PL_EXPORT PLIndex QLLineGetGlyphCount(QLLineRef line);
PL_EXPORT PLArrayRef QLLineGetGlyphRuns(QLLineRef line);  // from the left
PL_EXPORT PLIndex QLLineGetRunCount(QLLineRef line);
PL_EXPORT QLRunRef QLLineGetRunAtIndex(QLLineRef line, PLIndex index);
PL_EXPORT bool QLLineIsRightToLeft(QLLineRef line);  // its base direction
PL_EXPORT bool QLLineHasBidiLevels(QLLineRef line);  // some text in it may be right-to-left
// The first tab, from the start on, for which no tab stop is left; -1 when all have one.
PL_EXPORT PLIndex QLLineGetStringIndexOfTabOverflow(QLLineRef line, PLIndex start, double offset);
PL_EXPORT void QLLineSyncWithRuns(QLLineRef line);  // after a client changed the glyphs of a run

// --- Metrics, in points from the line's origin on the baseline. Outputs may be null.

PL_EXPORT double QLLineGetTypographicBounds(QLLineRef line, double* ascent, double* descent,
                                            double* leading);  // the width
// With the heights that the font of the first character has by itself.
PL_EXPORT double QLLineGetDefaultBounds(QLLineRef line, double* ascent, double* descent, double* leading);
PL_EXPORT DRRect QLLineGetBoundsWithOptions(QLLineRef line, uint64_t options);  // of QLLineBoundsOptions
// Around the ink, without underlines and backgrounds; with a context, from its text position on.
PL_EXPORT DRRect QLLineGetImageBounds(QLLineRef line, DRContextRef context);
// In a right-to-left line, trailing whitespace lies to the left of the origin.
PL_EXPORT double QLLineGetTrailingWhitespaceWidth(QLLineRef line);
// Where the line begins in a column of that width: at the left with a factor of 0, in the middle with 0.5, at
// the right with 1.
PL_EXPORT double QLLineGetPenOffsetForFlush(QLLineRef line, double factor, double width);
PL_EXPORT double QLLineGetWidthForStringRangeWithOffset(QLLineRef line, PLRange range, double offset);
// The usual value for kQLFontLanguageAwareLineHeightRatioAttribute: 0.33.
PL_EXPORT double QLGetDefaultLanguageAwareLineHeightRatio();

// --- Carets and hit testing. Where the bidi level changes, the character before an index and the one after
// it may be apart: a caret there has a secondary offset, which is elsewhere the same as the first.

PL_EXPORT double QLLineGetOffsetForStringIndex(QLLineRef line, PLIndex index, double* secondary);
// -1 without text. Behind a line that ends with a newline, it is the index after that.
PL_EXPORT PLIndex QLLineGetStringIndexForPosition(QLLineRef line, DRPoint position);
// Visits both edges of each cluster that a caret stops at, from the left. The leading edge is the one that
// comes first in the direction of the text, and has the index of the cluster's first UTF-16 unit. The
// trailing edge has that of its last unit, which may lie inside an emoji.
using QLCaretOffsetVisitor =
    std::function<void(double offset, PLIndex character, bool isLeadingEdge, bool* stop)>;
PL_EXPORT void QLLineEnumerateCaretOffsets(QLLineRef line, const QLCaretOffsetVisitor& visit);
PL_EXPORT DRPathRef QLLineCopyCaretPathForStringIndex(QLLineRef line, PLIndex index);
PL_EXPORT DRPathRef QLLineCopyHighlightPathForStringRange(QLLineRef line, PLRange range);
// The characters that stay together with the one at an index: a letter with its marks, a conjunct or a
// ligature; {-1, 0} outside the line. The glyphs come as pairs of numbers: the run, and the glyph in it. Both
// outputs may be null; the caller releases them.
PL_EXPORT PLRange QLLineGetRangeOfCharacterClusterAtIndex(QLLineRef line, PLIndex index, PLArrayRef* glyphs,
                                                          DRPathRef* path);

// --- For those who debug layout

enum QLDescriptionOptions : uint32_t {
  kQLDescriptionGlyphNames = 0x1,  // in place of numbers
  kQLDescriptionMetrics = 0x2,     // advances and positions too
};
// Of a line, a run or a frame; null for anything else. Options are bits of QLDescriptionOptions.
PL_EXPORT PLDictionaryRef QLCopyDescriptionDictionary(PLTypeRef object, uint32_t options);
PL_EXPORT void QLWriteDescriptionDictionaryToFile(PLTypeRef object, uint32_t options, const char* path);
}
