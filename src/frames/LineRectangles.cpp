// Finds the rectangles in a path that have room for a line, by the same rules as frames.
#include <quillet/QLFramesetter.h>

#include <algorithm>
#include <cmath>

#include "core/Containers.h"
#include "frames/TPathProcessor.h"
#include "frames/VerticalLines.h"

namespace {

DRRect BandPart(const TPathProcessor::Span& span, double y0, double y1) {
  return {{span.start, std::min(y0, y1)}, {span.length(), std::abs(y1 - y0)}};
}

bool HasRoom(std::span<const TPathProcessor::Span> spans, double width) {
  return std::any_of(spans.begin(), spans.end(), [=](const auto& span) { return span.length() >= width; });
}

// Moves a rectangle up or down until it fits.
class RectSearch {
 public:
  RectSearch(const DRPath* path, PathEdge edge, const TClippingPathInfo& clipping, bool upward, DRSize size)
      : fPath(path, edge, clipping),
        fClipping(clipping),
        fBox(path->bounds()),
        fUpward(upward),
        fSize(size) {}

  bool Find(double& position) {
    if (!std::isfinite(position + fSize.width + fSize.height)) return false;
    if (fSize.width > fBox.size.width || fSize.height > fBox.size.height) return false;
    if (!IsInBox(position)) return false;
    const double step = fUpward ? 1 : -1;
    for (; !fPath.IsExhausted(); position += step) {
      while (JumpOverRectangle(position)) {
      }
      if (!IsInBox(position)) return false;
      if (HasRoom(fPath.SlicePathH(position, position + fSize.height), fSize.width)) return true;
    }
    return false;
  }

 private:
  bool IsInBox(double position) const {
    return position >= fBox.origin.y && position + fSize.height <= fBox.origin.y + fBox.size.height;
  }

  // Past a rectangle that leaves no room beside it.
  bool JumpOverRectangle(double& position) const {
    for (const TClippingPathInfo::Entry& entry : fClipping) {
      const PathEdge edge = entry.edge;
      DRRect rect;
      if (!entry.path->isRect(&rect)) continue;
      const double left = rect.origin.x - edge.width / 2,
                   right = rect.origin.x + rect.size.width + edge.width / 2;
      const double bottom = rect.origin.y - edge.width / 2,
                   top = rect.origin.y + rect.size.height + edge.width / 2;
      const bool isInTheWay = fBox.origin.x + fSize.width >= left &&
                              right >= fBox.origin.x + fBox.size.width - fSize.width &&
                              position + fSize.height > bottom && top > position;
      const double next = fUpward ? top : bottom - fSize.height;
      if (!isInTheWay || next == position) continue;
      position = next;
      return true;
    }
    return false;
  }

  TPathProcessor fPath;
  const TClippingPathInfo& fClipping;
  const DRRect fBox;
  const bool fUpward;
  const DRSize fSize;
};

}  // namespace

PLArrayRef QLFramesetterCreateDRRectArray(DRPathRef path, PLDictionaryRef attributes,
                                          PLArrayRef clippingPaths, DRFloat y0, DRFloat y1) {
  if (!path) return nullptr;
  const TClippingPathInfo clipping(clippingPaths, false);
  TPathProcessor processor(path, GetPathWidthAndFillRule(attributes), clipping);
  TPLMutableArray rects;
  for (const auto& span : processor.SlicePathH(y0, y1))
    rects->append(PLAdopt(DRRectCreateDictionary(BandPart(span, y0, y1))).get());
  return rects.detach();
}

PLArrayRef QLFramesetterCreateDRRectArrayVertical(DRPathRef path, PLDictionaryRef attributes,
                                                  PLArrayRef clippingPaths, DRFloat x0, DRFloat x1) {
  if (!path) return nullptr;
  const TClippingPathInfo clipping(clippingPaths, true);
  const TPLRef<DRPath> level = CopyLevelPath(path);
  TPathProcessor processor(level, GetPathWidthAndFillRule(attributes), clipping);
  const auto spans = processor.SlicePathH(x0, x1);
  TPLMutableArray rects;
  for (size_t i = spans.size(); i-- > 0;) {
    const DRRect rect = DRRectApplyAffineTransform(BandPart(spans[i], x0, x1), kDownThePage);
    rects->append(PLAdopt(DRRectCreateDictionary(rect)).get());
  }
  return rects.detach();
}

bool QLFramesetterFindRectPosition(DRPathRef path, PLDictionaryRef attributes, PLArrayRef clippingPaths,
                                   bool upward, DRFloat* position, DRFloat y, DRFloat height, DRFloat width) {
  if (!path) return false;
  const TClippingPathInfo clipping(clippingPaths, false);
  const bool found =
      RectSearch(path, GetPathWidthAndFillRule(attributes), clipping, upward, {width, height}).Find(y);
  if (found && position) *position = y;
  return found;
}
