// Runs: the glyphs of a line that have the same attributes.
//
// Glyphs stand in a run as they do in the line, from the left. A ligature stands for several characters, and
// a character may have several glyphs or none: the string index of a glyph says where in the text of the line
// it belongs. Glyphs that layout has deleted don't count here.
//
// A run lives as long as its line, or as long as the program retains it. Functions that copy take a range of
// glyphs, whose length may be 0 for all that follow. When the run has no such range they write nothing, or
// only what there is of it.
#pragma once

#include <quillet/QLFont.h>
#include <quillet/QLGlyphStorage.h>
#include <tracery/DRContext.h>

using QLRunRef = const struct __QLRun*;

enum QLRunStatus : uint32_t {
  kQLRunStatusRTL = 0x01,
  kQLRunStatusUnorderedIndices = 0x02,  // string indices neither rise nor fall all along
  kQLRunStatusTransformed = 0x04,       // by a text matrix, or for a vertical line
  kQLRunStatusStretched = 0x08,         // glyphs have scales of their own
  kQLRunStatusHasOrigins = 0x10,        // glyphs may stand apart from the pen
};

extern "C" {
PL_EXPORT PLTypeID QLRunGetTypeID();
PL_EXPORT PLIndex QLRunGetGlyphCount(QLRunRef run);
PL_EXPORT PLRange QLRunGetStringRange(QLRunRef run);
PL_EXPORT PLDictionaryRef QLRunGetAttributes(QLRunRef run);
PL_EXPORT QLFontRef QLRunGetFont(QLRunRef run);   // the one that draws: perhaps a fallback font
PL_EXPORT uint32_t QLRunGetScript(QLRunRef run);  // an OpenType tag such as 'latn'; 0 when nobody knows
PL_EXPORT uint32_t QLRunGetStatus(QLRunRef run);  // bits of QLRunStatus
PL_EXPORT DRAffineTransform QLRunGetTextMatrix(QLRunRef run);

// --- Metrics. Outputs may be null.

PL_EXPORT void QLRunGetMetrics(QLRunRef run, double* ascent, double* descent, double* leading);
PL_EXPORT double QLRunGetTypographicBounds(QLRunRef run, PLRange range, double* ascent, double* descent,
                                           double* leading);  // the width
// Around the ink, from the origin of the line; with a context, from where that would draw the line.
PL_EXPORT DRRect QLRunGetImageBounds(QLRunRef run, DRContextRef context, PLRange range);

// --- Drawing, in a line that begins at the text position. The range is that of glyphs, as below.

// For runs with a text matrix, that is to be the one of the context.
PL_EXPORT void QLRunDraw(QLRunRef run, DRContextRef context, PLRange range);
// The overrides take the place of attributes; kPLNull removes one. They may be null.
PL_EXPORT void QLRunDrawWithAttributeOverrides(QLRunRef run, DRContextRef context, PLRange range,
                                               PLDictionaryRef overrides);
// What the background colour of the glyphs covers, from the origin of the line.
PL_EXPORT DRRect QLRunGetBackgroundBounds(QLRunRef run, PLRange range);

// --- The glyphs, one after another in the buffer. Positions and advances are those before the text matrix.

PL_EXPORT void QLRunGetGlyphs(QLRunRef run, PLRange range, uint16_t* buffer);
PL_EXPORT void QLRunGetPositions(QLRunRef run, PLRange range, DRPoint* buffer);  // from the line's origin
PL_EXPORT void QLRunGetAdvances(QLRunRef run, PLRange range,
                                DRSize* buffer);        // from each position to the next
PL_EXPORT DRSize QLRunGetInitialAdvance(QLRunRef run);  // to the first position
PL_EXPORT void QLRunGetStringIndices(QLRunRef run, PLRange range, PLIndex* buffer);
// How many UTF-16 units after its own a glyph was mapped from: 1 for a surrogate pair. Ligatures count none,
// since their letters were glyphs of their own.
PL_EXPORT void QLRunGetAttachmentCounts(QLRunRef run, PLRange range, PLIndex* buffer);
PL_EXPORT void QLRunGetStretchFactors(QLRunRef run, PLRange range, DRSize* buffer);
// How far each glyph moves the pen, and how far from the pen it stands. Either buffer may be null.
PL_EXPORT void QLRunGetBaseAdvancesAndOrigins(QLRunRef run, PLRange range, DRSize* advances,
                                              DRPoint* origins);
PL_EXPORT DRSize QLRunGetInitialBaseAdvance(QLRunRef run);

// The same without copying. Null when the run does not keep them so; copy them then.
PL_EXPORT const uint16_t* QLRunGetGlyphsPtr(QLRunRef run);
PL_EXPORT const DRPoint* QLRunGetPositionsPtr(QLRunRef run);
PL_EXPORT const DRSize* QLRunGetAdvancesPtr(QLRunRef run);
PL_EXPORT const PLIndex* QLRunGetStringIndicesPtr(QLRunRef run);
PL_EXPORT const PLIndex* QLRunGetAttachmentCountsPtr(QLRunRef run);
PL_EXPORT const uint32_t* QLRunGetPropertiesPtr(QLRunRef run);  // QLGlyphProperties

// --- For clients with glyphs of their own

PL_EXPORT QLGlyphStorageRef QLRunGetGlyphStorage(QLRunRef run, PLRange* range);  // the run's part of it
PL_EXPORT void QLRunSyncWithStorage(QLRunRef run);  // after the client changed glyphs
}
