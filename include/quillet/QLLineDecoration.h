// Underlines and strikethroughs, for clients that draw them themselves or want to know where they lie.
//
// QLLineDraw draws them along with the text. All measures are in points, y up. Along a line, one decoration
// reaches over all runs that have the same one.
#pragma once

#include <quillet/QLLine.h>

enum class QLLineDecorationType : uint32_t { Underline = 0, Strikethrough = 1 };

struct QLLineDecorationSegment {
  QLLineDecorationType type;
  uint32_t lineStyle;  // the weight, and whether it is double: a QLDecorationStyle of QLStringAttributes.h
  uint32_t pattern;    // likewise
  double width;
  double thickness;
  double doubleLineOffset;  // two lines run this far above and below the decoration; 0: one line on it
  double x;                 // from the origin of the line
  double y;                 // above the baseline
  PLIndex firstRun;
  PLIndex runCount;
  const double* dashes;  // lengths of lines and gaps, in turn
  PLIndex dashCount;     // 0: solid
};
// A piece between two letters that reach through the decoration.
struct QLLineDecorationFragment {
  DRPoint start;
  DRPoint end;
};

enum class QLLineDecorationRecordType : uint32_t { Segment = 0, Fragment = 1 };
// Lives as long as the call that hands it out.
using QLLineDecorationRecordRef = const struct QLLineDecorationRecord*;
using QLLineDecorationRecordVisitor =
    std::function<void(QLLineDecorationRecordType type, QLLineDecorationRecordRef record)>;

// The colour is a DRColor or an object that the text has for one. Null is black, and kPLNull the colour that
// the context has.
using QLLineDecorationVisitor = std::function<void(QLLineDecorationType type, double width, double thickness,
                                                   PLTypeRef color, bool isMirrored, double doubleLineOffset,
                                                   uint32_t style, DRPoint origin, PLRange runs)>;

extern "C" {
// Those of a range of a run's glyphs, at the text position. A length of 0 reaches to the end of the run.
PL_EXPORT void QLRunDrawDecorations(QLRunRef run, DRContextRef context, PLRange range);

// Visits the underlines of a line and then its strikethroughs, as they would be with the overrides, if any.
PL_EXPORT void _QLLineEnumerateDecorations(QLLineRef line, DRContextRef context,
                                           const QLAttributeOverrides& overrides,
                                           const QLLineDecorationVisitor& visit);

// The same without a context, and down to the pieces: each segment is followed by its fragments. Decorations
// are fitted to pixels for the height of the baseline and the scale, in pixels a point.
PL_EXPORT void QLLineDecorationApplyWithBlock(QLLineRef line, const QLAttributeOverrides& overrides,
                                              const QLLineDecorationRecordVisitor& visit, DRPoint position,
                                              DRAffineTransform transform, double scale);
PL_EXPORT QLLineDecorationRecordType QLLineDecorationGetType(QLLineDecorationRecordRef record);
// Null for records of the other type.
PL_EXPORT const QLLineDecorationSegment* QLLineDecorationGetSegment(QLLineDecorationRecordRef record);
PL_EXPORT PLTypeRef QLLineDecorationGetSegmentColor(QLLineDecorationRecordRef record);
PL_EXPORT const QLLineDecorationFragment* QLLineDecorationGetFragment(QLLineDecorationRecordRef record);
}
