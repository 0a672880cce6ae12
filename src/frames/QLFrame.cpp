// The public functions of frames.
#include <quillet/QLFrame.h>

#include <algorithm>

#include "frames/TFrame.h"

PLTypeID QLFrameGetTypeID() { return TPLTraits<TFrame>::kType.identifier(); }

PLRange QLFrameGetStringRange(QLFrameRef frame) { return frame ? frame->object.StringRange() : PLRange(); }

PLRange QLFrameGetVisibleStringRange(QLFrameRef frame) {
  return frame ? frame->object.VisibleStringRange() : PLRange();
}

PLStringRef QLFrameCopyVisibleString(QLFrameRef frame) {
  return frame ? frame->object.CopyVisibleString().detach() : nullptr;
}

DRPathRef QLFrameGetPath(QLFrameRef frame) { return frame ? frame->object.Path() : nullptr; }

PLDictionaryRef QLFrameGetFrameAttributes(QLFrameRef frame) {
  return frame ? frame->object.Attributes() : nullptr;
}

PLArrayRef QLFrameGetLines(QLFrameRef frame) { return frame ? frame->object.Lines() : nullptr; }

void QLFrameGetLineOrigins(QLFrameRef frame, PLRange range, DRPoint* origins) {
  if (!frame || !origins) return;
  const std::vector<DRPoint>& all = frame->object.LineOrigins();
  const PLIndex count = PLIndex(all.size());
  if (!range.isWithin(count)) return;
  if (range.length == 0) range.length = count - range.location;
  std::copy_n(all.begin() + range.location, range.length, origins);
}

void QLFrameDraw(QLFrameRef frame, DRContextRef context) {
  if (frame && context) frame->object.DrawFrame(context);
}
