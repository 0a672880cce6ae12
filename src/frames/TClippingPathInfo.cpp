#include "frames/TClippingPathInfo.h"

#include <quillet/QLFrame.h>

#include <algorithm>

#include "frames/VerticalLines.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLNumber.h"

PathEdge GetPathWidthAndFillRule(const PLDictionary* attributes) {
  if (!attributes) return {};
  const double width = PLDoubleOf(attributes->value(kQLFramePathWidthAttributeName)).value_or(0);
  const int64_t rule = PLIntegerOf(attributes->value(kQLFramePathFillRuleAttributeName)).value_or(0);
  return {std::max(0.0, width), int32_t(rule) == kQLFramePathFillEvenOdd};
}

TClippingPathInfo::Entry::Entry(TPLRef<DRPath> path, PathEdge edge) : path(std::move(path)), edge(edge) {
  const DRRect box = this->path->bounds();
  fBottom = box.origin.y - edge.width / 2;
  fTop = box.origin.y + box.size.height + edge.width / 2;
}

TClippingPathInfo::TClippingPathInfo(const PLArray* paths, bool vertical) {
  if (!paths) return;
  for (const PLTypeRef element : *paths) {
    const auto* const attributes = PLCast<PLDictionary>(element);
    const auto* const path = attributes ? attributes->value<DRPath>(kQLFramePathClippingPathAttributeName)
                                        : PLCast<DRPath>(element);
    if (path) {
      fEntries.emplace_back(vertical ? CopyLevelPath(path) : PLShare(path),
                            GetPathWidthAndFillRule(attributes));
    } else if (!attributes) {
      PLLog(PLLogLevel::Error,
            "Clipping Path Info array has wrong kind of array element.  It should be a PLDictonary or "
            "DRPath.");
    }
  }
}
