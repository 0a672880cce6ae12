#include "frames/TFramesetter.h"

#include <cmath>

const __QLTypesetter* TFramesetterAttrString::GetTypesetter() const {
  return fTypesetterObject.get([this] {
    return PLAdopt(QLTypesetterCreateWithAttributedString(fTypesetter.Stream()->CopyAttributedString()));
  });
}

std::optional<PLRange> TFramesetter::ResolveRange(PLRange range) const {
  const PLIndex length = Typesetter().Stream()->length();
  if (!range.isWithin(length)) return {};
  if (range.length == 0) range.length = length - range.location;
  return range;
}

TPLRef<QLFrame> TFramesetter::CreateFrame(PLRange range, const DRPath* path, const PLDictionary* attributes,
                                          Extent& extent) const {
  auto object = TPLBase_NEW<QLFrame>(path, attributes);
  if (!object) return nullptr;
  TFrame& frame = object->object;
  frame.fStringRange = range;
  frame.fVisibleStringRange = {range.location, 0};
  const auto [origin, size] = frame.fFrameRect;
  for (const double length : {origin.x, origin.y, size.width, size.height, frame.fPathWidth})
    if (!std::isfinite(length)) return object;
  if (frame.fIsRect) {
    FrameInRect(frame, range, extent);
  } else {
    FrameInPath(frame, range);
  }
  return object;
}
