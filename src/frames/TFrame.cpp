#include "frames/TFrame.h"

#include <algorithm>

#include "platform/plinth/PLBundle.h"
#include "platform/plinth/PLLog.h"

PL_STRING_CONSTANT(kQLFrameProgressionAttributeName, "QLFrameProgression");
PL_STRING_CONSTANT(kQLFramePathFillRuleAttributeName, "QLFramePathFillRule");
PL_STRING_CONSTANT(kQLFramePathWidthAttributeName, "QLFramePathWidth");
PL_STRING_CONSTANT(kQLFrameClippingPathsAttributeName, "QLFrameClippingPaths");
PL_STRING_CONSTANT(kQLFramePathClippingPathAttributeName, "QLFramePathClippingPath");
PL_STRING_CONSTANT(kQLFrameMaximumNumberOfLinesAttributeName, "QLFrameMaximumNumberOfLines");
PL_STRING_CONSTANT(kQLFrameHangingDescendersAttributeName, "QLFrameHangingDescenders");
PL_STRING_CONSTANT(kQLFrameHangingLeadingAttributeName, "QLFrameHangingLeading");
PL_STRING_CONSTANT(kQLFrameIntegerLineMetricsAttributeName, "QLFrameIntegerLineMetrics");
PL_STRING_CONSTANT(kQLFrameForceNonRectPathAttributeName, "QLFrameForceNonRectPath");

namespace {

// One program laid out its pages before lines had whole heights, and must find them again.
bool HasIntegerLineMetricsByDefault() {
  static const bool answer = !PLBundleIsOlderThan(PLBundleGetMain(), PLSTR("kestrelhq.Snapbook"), {9, 4});
  return answer;
}

TPLRef<PLArray> ClippingPathsOf(const PLDictionary& attributes) {
  if (const auto* const paths = attributes.value<PLArray>(kQLFrameClippingPathsAttributeName))
    return PLShare(paths);
  const PLTypeRef path = attributes.value(kQLFramePathClippingPathAttributeName);
  if (!path) return nullptr;
  if (!PLCast<DRPath>(path)) {
    PLLog(PLLogLevel::Error, "Value of kQLFramePathClippingPathAttributeName should be a DRPath.");
    return nullptr;
  }
  return PLArray::Make({PLDictionary::Make({{kQLFramePathClippingPathAttributeName, path}}).get()});
}

}  // namespace

// --- Lines

void PlacedLines::MarkLastAsClipped() {
  clipped.resize(origins.size());
  clipped.back() = true;
}

void PlacedLines::Append(const PlacedLines& more) {
  if (!more.clipped.empty()) {
    clipped.resize(origins.size());
    clipped.insert(clipped.end(), more.clipped.begin(), more.clipped.end());
  }
  lines.AppendArray(more.lines);
  origins.insert(origins.end(), more.origins.begin(), more.origins.end());
}

void PlacedLines::CutTo(size_t count) {
  while (origins.size() > count) {
    origins.pop_back();
    lines->remove(lines->count() - 1);
  }
  if (clipped.size() > count) clipped.resize(count);
}

// --- Attributes

TFrame::TFrame(const DRPath* path, const PLDictionary* attributes)
    : fAttributes(attributes), fIntegerLineMetrics(HasIntegerLineMetricsByDefault()) {
  fPath = PLMake<DRPath>();  // the program may go on with its own
  fPath->add(*path);
  if (attributes) ReadAttributes();
  const bool isPlain = !fForceNonRectPath && (!fClippingPaths || fClippingPaths->count() == 0);
  fIsRect = isPlain && path->isRect(&fFrameRect);
  if (!fIsRect) fFrameRect = path->bounds();
}

void TFrame::ReadAttributes() {
  const auto read = [this](PLStringRef key, auto& value) {
    using Value = std::remove_reference_t<decltype(value)>;
    const PLTypeRef object = fAttributes->value(key);
    if (!object) return;
    if constexpr (std::is_same_v<Value, bool>) {
      value = PLIsTrue(object);
    } else if constexpr (std::is_same_v<Value, double>) {
      value = PLDoubleOf(object).value_or(value);
    } else {
      value = Value(PLIntegerOf(object).value_or(value));
    }
  };
  read(kQLFrameProgressionAttributeName, fProgression);
  read(kQLFramePathFillRuleAttributeName, fFillRule);
  read(kQLFramePathWidthAttributeName, fPathWidth);
  fPathWidth = std::max(0.0, fPathWidth);
  fClippingPaths = ClippingPathsOf(*fAttributes);
  read(kQLFrameMaximumNumberOfLinesAttributeName, fMaximumNumberOfLines);
  read(kQLFrameHangingDescendersAttributeName, fHangingDescenders);
  read(kQLFrameHangingLeadingAttributeName, fHangingLeading);
  read(kQLFrameIntegerLineMetricsAttributeName, fIntegerLineMetrics);
  read(kQLFrameForceNonRectPathAttributeName, fForceNonRectPath);
}

// --- As a whole

// A copy: the text may be a client's, and go with the frame.
TPLRef<PLString> TFrame::CopyVisibleString() const {
  if (Lines()->count() == 0) return nullptr;
  return GetLineAtIndex(0)->object.Stream()->CopyChars(fVisibleStringRange);
}

bool TFrame::operator==(const TFrame& other) const {
  return fVisibleStringRange == other.fVisibleStringRange && fStringRange == other.fStringRange &&
         PLEqual(fPath, other.fPath) && PLEqual(fAttributes, other.fAttributes) &&
         PLEqual(Lines(), other.Lines()) && fPlaced.origins == other.fPlaced.origins &&
         fPlaced.clipped == other.fPlaced.clipped;
}

TPLRef<PLString> TFrame::DebugDescription() const {
  return PLFormat("visible string range = (%ld, %ld), path = %@, attributes = %@, lines = %@",
                  fVisibleStringRange.location, fVisibleStringRange.length, fPath.get(), fAttributes.get(),
                  Lines());
}

TPLRef<PLDictionary> TFrame::CopyDescriptionDictionary(uint32_t options) const {
  TPLMutableArray lines;
  for (const PLTypeRef line : *Lines())
    lines->append(PLCast<QLLine>(line)->object.CopyDescriptionDictionary(options).get());
  return PLDictionary::Make(
      {{PLSTR("numLines"), PLNumber::Make(int64_t(Lines()->count())).get()}, {PLSTR("lines"), lines.get()}});
}
